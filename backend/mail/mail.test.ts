import { createServer, type AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { expectConsole } from '../../tests/expectConsole'
import { ask, closeBackend, openBackend, send, setDay, signIn } from '../testBackend'
import { openMail } from './mail'

type Sent = Parameters<NonNullable<ReturnType<typeof openMail>>>[0]

const email = 'owner@example.com'
const expected = { email, include_holdings: true, include_transactions: false, include_net_worth: false }
let letters: Sent[] = []
let isDown = false
const sendMail = async (letter: Sent) => {
  if (isDown) throw new Error('The mail server is down.')
  letters.push(letter)
}

beforeEach(() => {
  letters = []
  isDown = false
  setDay('2026-12-22')
  expectConsole('A sign-in code could not be mailed', 'An export could not be mailed')
})
afterEach(closeBackend)

const messages = async () =>
  (
    await ask<{ data: { list: { title: string; action_data: { params: { file: string } } }[] } }>(
      ...(['GET', '/notifications/?page=1&page_size=20'] as const),
    )
  ).data.list.filter(({ title }) => title === '导出文件已生成')

test('sends a code to an email address, and reports if that failed', async () => {
  openBackend({ sendMail })
  await signIn(email)
  expect(letters).toMatchObject([{ to: email, text: expect.stringContaining('123456') }])
  isDown = true
  expect(await send('POST', '/otp/send', { receiver: email, purpose: 'login' })).toMatchObject({
    status: 503,
    response: { detail: '验证码邮件发送失败，请稍后重试' },
  })
})

test('sends an export by email; if that fails, its owner can download it for a day', async () => {
  openBackend({ sendMail })
  await signIn()
  expect(await ask('POST', '/export/data', expected)).toEqual({})
  expect(letters).toMatchObject([{ to: email, attachments: [{ filename: 'Velmora-2026-12-22.xlsx' }] }])
  expect(await messages()).toEqual([])

  isDown = true
  setDay('2026-12-23')
  await ask('POST', '/export/data', expected)
  const [message] = await messages()
  const path = `/export/files/${message!.action_data.params.file}`
  expect(await ask('GET', path)).toMatchObject({ name: 'Velmora-2026-12-23.xlsx' })
  await signIn('13900008888')
  expect((await send('GET', path)).status).toBe(404)
  await signIn()
  setDay('2026-12-24')
  expect((await send('GET', path)).response).toEqual({ detail: '导出文件已过期，请重新导出' })
})

test('sends email to the server in the setting', async () => {
  openBackend()
  const events: string[] = []
  const server = createServer((caller) => {
    caller.write('220 ready\r\n')
    let isLetter = false
    caller.setEncoding('utf8').on('data', (text: string) => {
      events.push(text)
      if (isLetter) isLetter = !text.endsWith('\r\n.\r\n')
      else if (text.startsWith('DATA')) isLetter = true
      if (text.startsWith('QUIT')) return caller.end('221 bye\r\n')
      if (!isLetter) caller.write('250 fine\r\n')
      else if (text.startsWith('DATA')) caller.write('354 go on\r\n')
    })
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  const post = openMail(`smtp://127.0.0.1:${port}`, 'books@example.com')!
  await post({ to: email, subject: 'Hello', text: 'There' })
  server.close()
  expect(events.join('')).toMatch(/MAIL FROM:<books@example\.com>[^]+RCPT TO:<owner@example\.com>[^]+Hello/)
  expect(() => openMail('mail.example.com', undefined)).toThrow('SMTP_URL')
  expect(() => openMail('smtp://mail.example.com', 'Books <books@example.com>')).toThrow('MAIL_FROM')
})
