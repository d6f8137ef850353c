import { shortName } from '@/services/charts/charts'

/** The width of a text in units of its size: Latin letters and digits are narrower than Chinese ones. */
export function textWidth(text: string): number {
  return [...text].reduce((width, character) => width + (character < '\u2000' ? 0.6 : 1), 0)
}

const mostLines = 3

/** A name in up to three lines, each as wide as the room it has; numbers and Latin words stay whole. */
export function wrapName(name: string, room: number): string {
  let text = wrap(name, room)
  for (let most = Math.ceil(room * mostLines * 2); most > 2 && text.split('\n').length > mostLines; most--) {
    text = wrap(shortName(name, most), room)
  }
  return text
}

function wrap(name: string, room: number): string {
  const words = name.match(/\d+|[a-z]+|./giu) ?? []
  return words.reduce((text, word) => {
    const line = text.slice(text.lastIndexOf('\n') + 1)
    return text + (line && textWidth(line + word) > room ? '\n' : '') + word
  }, '')
}
