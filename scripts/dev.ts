import { spawn } from 'node:child_process'

/** The backend and the app side by side, each with hot reload; ending one ends both. */
const commands = [
  ['tsx', 'watch', '--include', 'backend/**/*.ts', 'backend/main.ts'],
  ['vite', '--port', process.env.APP_PORT ?? '5173'],
]

const running = commands.map(([command = '', ...args]) =>
  spawn(command, args, { stdio: 'inherit', shell: process.platform === 'win32' }),
)
const endAll = () => running.forEach((child) => child.kill())
running.forEach((child) => child.on('exit', endAll))
process.on('SIGINT', endAll)
process.on('SIGTERM', endAll)
