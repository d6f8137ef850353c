import { readWorkbook, Unreadable, type SheetRows } from './readWorkbook'
import { writeWorkbook, type Sheet } from './writeWorkbook'

/** Reads or writes one workbook. workbooks.ts starts this file as a process of its own. */

export type Question = { read: Uint8Array } | { write: Sheet[] }
export type Answer = { sheets: SheetRows[] } | { content: Uint8Array } | { refusal: string }

async function executeTask(question: Question): Promise<Answer> {
  if ('write' in question) return { content: writeWorkbook(question.write) }
  try {
    return { sheets: await readWorkbook(question.read) }
  } catch (error) {
    if (error instanceof Unreadable) return { refusal: error.message }
    throw error
  }
}

process.once('message', async (question: Question) => {
  process.send?.(await executeTask(question), () => process.exit())
})
process.on('disconnect', () => process.exit())
