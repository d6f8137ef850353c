/**
 * Adds what the oldest supported browsers lack; imported before everything else. The type check knows only their
 * JavaScript methods (`lib` in tsconfig.json): a newer one, e.g. of arrays, is a type error until it is added here.
 * Newer browser APIs cause no error.
 */

declare global {
  interface ObjectConstructor {
    hasOwn(object: object, name: PropertyKey): boolean
  }
  interface ReadonlyArray<T> {
    toReversed(): T[]
    toSorted(compare?: (one: T, other: T) => number): T[]
  }
  interface Array<T> {
    findLast(predicate: (item: T, index: number) => unknown): T | undefined
    toReversed(): T[]
    toSorted(compare?: (one: T, other: T) => number): T[]
    toSpliced(start: number, count: number, ...items: T[]): T[]
  }
}

type Item = unknown

const lists = {
  at(this: Item[], index: number) {
    return this[index < 0 ? this.length + Math.trunc(index) : Math.trunc(index)]
  },
  findLast(this: Item[], predicate: (item: Item, index: number) => unknown) {
    for (let index = this.length - 1; index >= 0; index--) {
      if (predicate(this[index], index)) return this[index]
    }
  },
  toReversed(this: Item[]) {
    return [...this].reverse()
  },
  toSorted(this: Item[], compare?: (one: Item, other: Item) => number) {
    return [...this].sort(compare)
  },
  toSpliced(this: Item[], start: number, count: number, ...items: Item[]) {
    const copy = [...this]
    copy.splice(start, count, ...items)
    return copy
  },
}

const additions: [target: object, methods: object][] = [
  [Array.prototype, lists],
  [String.prototype, { at: lists.at }],
  [
    Object,
    { hasOwn: (object: object, name: PropertyKey) => Object.prototype.hasOwnProperty.call(object, name) },
  ],
  [
    globalThis,
    {
      reportError(error: unknown) {
        setTimeout(() => {
          throw error
        })
      },
    },
  ],
  [
    AbortSignal,
    {
      timeout(milliseconds: number) {
        const abort = new AbortController()
        setTimeout(() => abort.abort(), milliseconds)
        return abort.signal
      },
    },
  ],
]

export function installPolyfills(): void {
  for (const [target, methods] of additions) {
    for (const [name, value] of Object.entries(methods)) {
      if (!(name in target))
        Object.defineProperty(target, name, { value, configurable: true, writable: true })
    }
  }
  // Old browsers have no `inert` property. Without this, Vue would set the attribute to "false", which also matches
  // `[inert]`; base.css disables such elements.
  if (!('inert' in HTMLElement.prototype))
    Object.defineProperty(HTMLElement.prototype, 'inert', {
      get(this: HTMLElement) {
        return this.hasAttribute('inert')
      },
      set(this: HTMLElement, isInert: unknown) {
        this.toggleAttribute('inert', Boolean(isInert))
      },
    })
}

installPolyfills()
