import { execFileSync, spawn, type ChildProcess } from 'node:child_process'

/** Runs the backend and the app in parallel, both with hot reload. If one ends, the other is stopped. */
const commands = [
  ['tsx', 'watch', '--include', 'backend/**/*.ts', 'backend/main.ts'],
  ['vite', '--port', process.env.APP_PORT ?? '5173'],
]

const isWindows = process.platform === 'win32'
const running = commands.map(([command = '', ...args]) =>
  spawn(command, args, { stdio: 'inherit', shell: isWindows }),
)

function stop(child: ChildProcess) {
  if (child.exitCode !== null || child.signalCode !== null) return
  // On Windows, `kill` ends only the shell around the command.
  if (isWindows) execFileSync('taskkill', ['/pid', String(child.pid), '/t', '/f'], { stdio: 'ignore' })
  else child.kill()
}
const endAll = () => running.forEach(stop)
running.forEach((child) => child.on('exit', endAll))
process.on('SIGINT', endAll)
process.on('SIGTERM', endAll)
