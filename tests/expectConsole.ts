import { onTestFinished, vi } from 'vitest'

const expected: string[] = []

/** Hides console messages that begin with one of these texts. All others are printed. */
export function expectConsole(...beginnings: string[]) {
  const isListening = expected.length > 0
  expected.push(...beginnings)
  if (isListening) return
  const listeners = (['log', 'warn', 'error'] as const).map((level) => {
    const print = console[level]
    return vi.spyOn(console, level).mockImplementation((...told: unknown[]) => {
      if (!expected.some((beginning) => String(told[0]).startsWith(beginning))) print(...told)
    })
  })
  onTestFinished(() => {
    expected.length = 0
    for (const listener of listeners) listener.mockRestore()
  })
}
