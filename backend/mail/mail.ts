import { createTransport } from 'nodemailer'

interface Letter {
  /** If missing, the service's own address. */
  to?: string
  subject: string
  text: string
  attachments?: { filename: string; content: Uint8Array }[]
}

/** Resolves when the mail server has accepted the mail. */
export type SendMail = (letter: Letter) => Promise<void>

const patience = 15_000

export function openMail(server: string | undefined, from: string | undefined): SendMail | undefined {
  if (!server) return undefined
  const address = URL.canParse(server) ? new URL(server) : undefined
  if (!address?.hostname || !/^smtps?:$/.test(address.protocol))
    throw new Error('SMTP_URL must look like smtps://user:password@mail.example.com')
  if (from !== undefined && !/^[^\s<>@]+@[^\s<>@]+$/.test(from))
    throw new Error('MAIL_FROM must be just an address, like velmora@example.com')
  const user = decodeURIComponent(address.username)
  const sender = from ?? (user.includes('@') ? user : `velmora@${address.hostname}`)
  const post = createTransport({
    url: server,
    connectionTimeout: patience,
    greetingTimeout: patience,
    socketTimeout: patience,
    disableFileAccess: true,
    disableUrlAccess: true,
  })
  return async ({ to = sender, attachments = [], ...letter }) => {
    await post.sendMail({
      ...letter,
      from: { name: 'Velmora', address: sender },
      // An object, so that a text with commas can't add further recipients.
      to: { name: '', address: to },
      attachments: attachments.map(({ filename, content }) => ({ filename, content: Buffer.from(content) })),
    })
  }
}
