import { middle, type Word } from './words'

export const isBeside = (one: Word, other: Word) =>
  Math.abs(middle(one) - middle(other)) < Math.min(one.box.height, other.box.height) * 0.6

/** By how much two words overlap horizontally; negative if they are in different columns. */
export const overlap = ({ box: one }: Word, { box: other }: Word) =>
  Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)

/** Whether a word fills a table cell: a number, even if unreadable, or a dash. */
export const isCell = ({ text, figure }: Word) => Boolean(figure) || /%$|^[-+*.,\d]+$/.test(text)

/**
 * The headings of the tables, from top to bottom. A heading is a line with several labels and no numbers, plus the
 * labels just above and below it.
 */
export function headingsIn(words: Word[], isLabel: (word: Word) => boolean): Word[][] {
  const free = words.filter(
    (word) => isLabel(word) && !words.some((one) => isCell(one) && isBeside(one, word)),
  )
  const headings: Word[][] = []
  for (const word of free) {
    const line = free.filter((one) => isBeside(one, word))
    if (line.length < 2 || headings.some((heading) => heading.includes(word))) continue
    for (const one of free)
      if (!line.includes(one) && line.some((other) => isClose(other, one))) line.push(one)
    headings.push(line)
  }
  return headings
}
const isClose = ({ box: one }: Word, { box: other }: Word) =>
  Math.max(one.y, other.y) - Math.min(one.y + one.height, other.y + other.height) < one.height * 0.8

/** Returns the labels above a word: from each line of the heading, the one that overlaps the word most. */
function headingOf(word: Word, heads: Word[]): Word[] {
  const above = heads.filter((one) => middle(one) < middle(word) && !isBeside(one, word))
  const nearest = above.filter((one) => overlap(one, word) > 0).sort((a, b) => middle(b) - middle(a))[0]
  if (!nearest) return []
  const lines = [above.filter((one) => one === nearest || isBeside(one, nearest))]
  for (;;) {
    const [below] = lines[0]!
    const next = above.find(
      (one) =>
        middle(one) < middle(below!) &&
        !isBeside(one, below!) &&
        below!.box.y - one.box.y - one.box.height < below!.box.height * 0.8,
    )
    if (!next) break
    lines.unshift(above.filter((one) => one === next || isBeside(one, next)))
  }
  return lines.flatMap((line) => {
    const best = line.reduce((one, other) => (overlap(other, word) > overlap(one, word) ? other : one))
    const isOver = best === nearest || overlap(best, word) > Math.min(best.box.width, word.box.width) / 2
    return isOver && overlap(best, word) > 0 ? [best] : []
  })
}

/**
 * Some apps put labels below numbers. Returns the label right below a number if the row starts with a number, and the
 * label above is farther away.
 */
function labelBelow<Label>(
  word: Word,
  row: Word[],
  labelsOf: (word: Word) => Label[],
  above: Word | undefined,
): Label | undefined {
  const below = row.filter(
    (one) => middle(one) > middle(word) && !isBeside(one, word) && overlap(one, word) > 0,
  )
  const [label] = below
  const gap = label ? label.box.y - word.box.y - word.box.height : Infinity
  const gapAbove = above ? word.box.y - above.box.y - above.box.height : Infinity
  const first = row.find((one) => isCell(one) || labelsOf(one).length)
  const isNext = label && first && isCell(first) && gap < word.box.height * 1.2 && gap < gapAbove * 0.7
  // A label beside a number belongs to that number.
  const isFree = isNext && !row.some((one) => isCell(one) && isBeside(one, label) && one.box.x > label.box.x)
  return isFree && labelsOf(label).length === 1 ? labelsOf(label)[0] : undefined
}

/** If positions are only estimated, assigns labels by their order, provided that no column of the row is empty. */
function labelByOrder<Label>(
  word: Word,
  row: Word[],
  heading: Word[],
  labelsOf: (word: Word) => Label[],
): Label | undefined {
  const leftFirst = (one: Word, other: Word) => one.box.x - other.box.x
  const lowest = Math.max(...heading.map(middle))
  const words = row.filter((one) => middle(one) > lowest && !labelsOf(one).length)
  const above = words.filter((one) => middle(one) < middle(word) && !isBeside(one, word))
  const lines = above.filter(
    (one, index) => !above.slice(0, index).some((other) => isBeside(other, one)),
  ).length
  const line = words.filter((one) => one === word || isBeside(one, word)).sort(leftFirst)
  const columns = heading.filter((one) => labelsOf(one).length > lines).sort(leftFirst)
  const isEstimated = [...line, ...heading].some(({ isPart }) => isPart)
  if (!isEstimated || columns.length < 2 || columns.length !== line.length) return undefined
  return labelsOf(columns[line.indexOf(word)]!)[lines]
}

/** The label of a number: left of it on the same line, or else above it in the same column, or else below. */
export function labelFor<Label>(
  word: Word,
  row: Word[],
  heads: Word[],
  labelsOf: (word: Word) => Label[],
): Label | undefined {
  const [beside] = row
    .filter((one) => isBeside(one, word) && one.box.x < word.box.x)
    .sort((one, other) => other.box.x - one.box.x)
  if (beside && labelsOf(beside).length === 1) return labelsOf(beside)[0]
  const labelsAbove = (one: Word) => headingOf(one, heads).flatMap(labelsOf)
  const heading = headingOf(word, heads)
  const below = labelBelow(word, row, labelsOf, heading.at(-1))
  if (below) return below
  const labels = heading.flatMap(labelsOf)
  if (!labels.length) return undefined
  const ordered = labelByOrder(
    word,
    row,
    heads.filter((one) => one === heading[0] || isBeside(one, heading[0]!)),
    labelsOf,
  )
  if (ordered) return ordered
  const lowest = Math.max(...heading.map(middle))
  const cells = row.filter((one) => middle(one) > lowest && !labelsOf(one).length)
  const isEarlier = (one: Word) => middle(one) < middle(word) && !isBeside(one, word)
  // A heading with several lines has one label for each line of the row. Compare the row's other columns to find the
  // word's line, as the cell above the word may be empty.
  const lines: Word[] = []
  for (const one of cells) {
    if (lines.some((line) => isBeside(line, one)) || labelsAbove(one).length !== labels.length) continue
    lines.push(one)
  }
  if (labels.length > 1 && lines.length === labels.length)
    return labels[lines.findIndex((line) => line === word || isBeside(line, word))]
  return labels[cells.filter((one) => isEarlier(one) && overlap(one, word) > 0).length]
}
