import { shortName } from '@/services/charts/charts'

/** The estimated width of a text in ems: Latin letters and digits are narrower than Chinese characters. */
export function textWidth(text: string): number {
  return [...text].reduce((width, character) => width + (character < '\u2000' ? 0.6 : 1), 0)
}

const maxLines = 3

/** Wraps a name into at most three lines of `room` ems, without breaking numbers and Latin words. */
export function wrapName(name: string, room: number): string {
  let text = wrap(name, room)
  for (
    let nameLength = Math.ceil(room * maxLines * 2);
    nameLength > 2 && text.split('\n').length > maxLines;
    nameLength--
  ) {
    text = wrap(shortName(name, nameLength), room)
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
