const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'word' }) : undefined

/** What may not begin a line, and what may not end one. */
const closing = /^[\s，。、；：！？）】」』》”’%,.;:!?)\]}]/
const opening = /[（【「『《“‘([{¥$+-]$/
/** A figure and what it counts, such as 500 份. */
const figure = /\d\s?$/
const unit = /^\p{Script=Han}/u

/** The pieces of a text between which a line may end: words with their punctuation; the whole text on older phones. */
export function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment } of segmenter?.segment(text) ?? [{ segment: text }]) {
    const last = words.at(-1)
    if (
      last !== undefined &&
      (closing.test(segment) || opening.test(last) || (figure.test(last) && unit.test(segment)))
    )
      words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}
