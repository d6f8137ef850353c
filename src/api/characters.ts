/** Characters that may combine with others, e.g. accents, joiners, skin tones and the letters of flags. */
const combining = /[\p{M}\p{Cf}\p{Emoji_Modifier}\p{Regional_Indicator}]/u
/** Created when needed, as that takes about 10 ms. */
let segmenter: Intl.Segmenter | undefined

/** Splits a text into visible characters. A combined emoji, e.g. 👨‍👩‍👧, is one; in old browsers, it is several. */
export function charactersOf(text: string): string[] {
  if (!combining.test(text) || !('Segmenter' in Intl)) return [...text]
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'grapheme' })
  return Array.from(segmenter.segment(text), ({ segment }) => segment)
}
