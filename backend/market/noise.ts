/** A pseudo-random number from -1 to 1, determined by the arguments. */
function scatter(seed: number, layer: number, step: number): number {
  let mixed = Math.imul(seed ^ Math.imul(layer + 1, 0x9e3779b1), 0x85ebca6b) ^ Math.imul(step, 0xc2b2ae35)
  mixed = Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d)
  mixed = Math.imul(mixed ^ (mixed >>> 12), 0x297a2d39)
  return ((mixed ^ (mixed >>> 15)) >>> 0) / 0x7fffffff - 1
}

export function seedOf(text: string): number {
  let seed = 7
  for (const letter of text) seed = (Math.imul(seed, 31) + letter.codePointAt(0)!) | 0
  return seed
}

/**
 * A random walk that can be read at any day without calculating the days before. It is a sum of piecewise linear
 * functions, each with segments twice as long as the previous one. A typical day changes it by about 1.
 */
export function randomWalk(seed: number, day: number, layers = 9, first = 0): number {
  let sum = 0
  for (let layer = first; layer < layers; layer++) {
    const span = 2 ** layer
    const step = Math.floor(day / span)
    const along = day / span - step
    const from = scatter(seed, layer, step)
    sum += (from + (scatter(seed, layer, step + 1) - from) * along) * Math.sqrt(span)
  }
  return sum / 1.15
}
