import { getRequestListener } from '@hono/node-server'
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import { isDate } from '../src/api/days'
import { operatorPhone, samplePhone } from './accounts/users'
import { createBackend } from './app'
import { openMail } from './mail/mail'
import { isDataFileError } from './storage/dataFile'

const { SMTP_URL, MAIL_FROM } = process.env
const { PORT, DATA_FILE, LOGIN_CODE, APP_TODAY, BAD_DAYS, APP_FOLDER } = process.env
const appFolder = APP_FOLDER || 'dist'
const isAppBuilt = existsSync(`${appFolder}/index.html`)
const port = Number(PORT || 8000)
if (!Number.isInteger(port) || port < 1 || port > 65535) stop(`PORT is "${PORT}"; it must be a port number.`)
// The sign-in page takes no shorter or longer codes, and phones show a numeric keyboard for them.
if (LOGIN_CODE && !/^\d{4,6}$/.test(LOGIN_CODE))
  stop(`LOGIN_CODE is "${LOGIN_CODE}"; it must have 4 to 6 digits.`)
if (APP_TODAY && !isDate(APP_TODAY)) stop(`APP_TODAY is "${APP_TODAY}"; write 2026-03-02.`)
if (APP_FOLDER && !isAppBuilt) stop(`APP_FOLDER is "${APP_FOLDER}"; there is no built app.`)

const backend = openBackend()

// If the disk is full, background writes fail, too. Requests must be answered nevertheless, so the process continues.
process.on('uncaughtException', (error) => {
  console.error(error)
  if (!isDataFileError(error)) process.exit(1)
})
// Lines that can't be written are lost, e.g. if the log is on the full disk, too, or its reader has ended.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

// This limit includes the URL, which can contain long queries.
const server = createServer({ maxHeaderSize: 64 * 1024 }, getRequestListener(backend.fetch))

server.on('error', (error: NodeJS.ErrnoException) => {
  const isPortTaken = error.code === 'EADDRINUSE'
  backend.close()
  stop(
    isPortTaken
      ? `Port ${port} is taken. Set the variable PORT to another one, e.g. ${port + 1}.`
      : error.message,
  )
})

server.listen(port, '127.0.0.1', () => {
  console.log(`
  Velmora   http://127.0.0.1:${port}
  示例账户 / Sample account   ${samplePhone}   验证码 / code   ${backend.sampleCode()}
  运营账户 / Operator         ${operatorPhone}   验证码 / code   ${backend.operatorCode()}
  之后的验证码也显示在这里 / Later codes appear here too
`)
})

setImmediate(backend.runDueTasks)
setInterval(backend.runDueTasks, 60_000).unref()

function openBackend() {
  try {
    return createBackend({
      file: DATA_FILE || 'data/velmora.db',
      loginCode: LOGIN_CODE || undefined,
      today: APP_TODAY || undefined,
      badDays: BAD_DAYS,
      appFolder: isAppBuilt ? appFolder : undefined,
      sampleAccount: true,
      log: (line) => console.log(line),
      sendMail: openMail(SMTP_URL, MAIL_FROM || undefined),
    })
  } catch (error) {
    return stop(error instanceof Error ? error.message : String(error))
  }
}

function stop(reason: string): never {
  console.error(reason)
  process.exit(1)
}

function shutDown() {
  server.close(() => {
    backend.close()
    process.exit(0)
  })
  server.closeAllConnections()
}
process.on('SIGINT', shutDown)
process.on('SIGTERM', shutDown)

// Ending `npm start` only ends the shell in which npm runs the backend. The backend then gets another parent process.
const parent = process.ppid
const endWithShell = () => process.ppid !== parent && shutDown()
if (process.env.npm_lifecycle_event === 'start') setInterval(endWithShell, 500).unref()
