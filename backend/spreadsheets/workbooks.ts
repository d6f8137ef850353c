import { fork } from 'node:child_process'
import { join } from 'node:path'
import { fail } from '../input/apiError'
import type { SheetRows } from './readWorkbook'
import type { Answer, Question } from './workbookProcess'
import type { Sheet } from './writeWorkbook'

/**
 * Reads or writes one workbook. It is a separate process with limited memory and time, so that other requests aren't
 * delayed, and a malicious file can only end that process.
 */
const program = join(import.meta.dirname, 'workbookProcess.ts')
const memoryLimit = 1024
/** Shorter than the app's timeout, but enough for a normal file on a busy computer. */
const timeout = 45_000
const maxProcesses = 3

let running = 0
const waiting: (() => void)[] = []

async function runQueued<Result>(work: () => Promise<Result>): Promise<Result> {
  if (running >= maxProcesses) await new Promise<void>((begin) => waiting.push(begin))
  else running += 1
  try {
    return await work()
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running -= 1
  }
}

/** Undefined if the process exceeded its limits. */
const runProcess = (question: Question): Promise<Answer | undefined> =>
  runQueued(
    () =>
      new Promise((resolve) => {
        const child = fork(program, {
          execArgv: [`--max-old-space-size=${memoryLimit}`, '--import', 'tsx'],
          serialization: 'advanced',
          stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
        })
        const limit = setTimeout(() => child.kill('SIGKILL'), timeout)
        child.once('message', (answer: Answer) => resolve(answer))
        child.once('error', () => resolve(undefined))
        child.once('exit', () => {
          clearTimeout(limit)
          resolve(undefined)
        })
        child.send(question, () => {})
      }),
  )

/** Returns the rows of each sheet. Throws with a reason for the user if the file can't be read. */
export async function readSheets(content: Uint8Array): Promise<SheetRows[]> {
  const answer = await runProcess({ read: content })
  if (answer && 'sheets' in answer) return answer.sheets
  return fail(
    422,
    answer && 'refusal' in answer ? answer.refusal : '文件太大，或服务正忙，没有读完，请稍后重试',
  )
}

export async function writeSheets(sheets: Sheet[]): Promise<Uint8Array> {
  const answer = await runProcess({ write: sheets })
  return answer && 'content' in answer ? answer.content : fail(503, '文件暂时无法生成，请稍后重试')
}
