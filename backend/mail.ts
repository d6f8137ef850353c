import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

/** Nothing leaves this machine: what would be sent lies in a folder beside the data. */
export function createMail(dataFile: string, log: (line: string) => void) {
  return (to: string, name: string, content: Uint8Array) => {
    if (dataFile === ':memory:')
      return log(`邮件 / mail to ${to}: ${name}, ${content.length} bytes, not kept`)
    const folder = join(dirname(resolve(dataFile)), 'mail')
    mkdirSync(folder, { recursive: true })
    const file = join(folder, `${Date.now()}-${name}`)
    writeFileSync(file, content)
    return log(`邮件 / mail to ${to}: ${file}`)
  }
}
