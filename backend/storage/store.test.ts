import Database from 'better-sqlite3'
import { spawn } from 'node:child_process'
import { chmodSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openStore } from './store'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-store-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('replaced documents keep their order, belong to one owner, and a failed transaction changes nothing', () => {
  const store = openStore(':memory:')
  store.put('portfolios', 'ann', 'gone', { name: 'removed' })
  store.put('portfolios', 'ann', 'a', { name: 'first' })
  // From here on, writes must also change the cached list.
  expect(store.list('portfolios', 'ann')).toHaveLength(2)
  store.put('portfolios', 'ann', 'b', { name: 'second' })
  expect(store.remove('portfolios', 'ann', 'gone')).toBe(true)
  store.put('portfolios', 'ben', 'c', { name: 'his' })
  store.put('portfolios', 'ann', 'a', { name: 'renamed' })
  expect(store.list('portfolios', 'ann')).toEqual([{ name: 'renamed' }, { name: 'second' }])
  expect(store.get('portfolios', 'ann', 'c')).toBeUndefined()
  expect(store.remove('portfolios', 'ann', 'c')).toBe(false)

  const revisions = () => ['ann', 'ben'].map((owner) => store.revision(owner))
  const [before, ofBen] = revisions()
  const putAndThrow = () =>
    store.transaction(() => {
      store.put('portfolios', 'ann', 'd', {})
      throw new Error(`no ${store.list('portfolios', 'ann').length}`)
    })
  expect(putAndThrow).toThrow('no 3')
  expect(store.list('portfolios', 'ann')).toHaveLength(2)
  expect(revisions()).toEqual([before! + 1, ofBen])

  const removeAndThrow = () =>
    store.transaction(() => {
      store.removeAll('ann')
      throw new Error(`no ${store.list('portfolios', 'ann').length}`)
    })
  expect(removeAndThrow).toThrow('no 0')
  expect(store.list('portfolios', 'ann')).toHaveLength(2)

  store.removeAll('ann')
  expect(store.list('portfolios', 'ann')).toEqual([])
  expect(store.list('portfolios', 'ben')).toHaveLength(1)
  store.move('portfolios', 'ben', 'ann')
  expect([store.list('portfolios', 'ben'), store.list('portfolios', 'ann')]).toEqual([[], [{ name: 'his' }]])
  store.close()
})

test('lists equal the file after any mix of writes and failed transactions', () => {
  const store = openStore(':memory:')
  let seed = 1
  /** A pseudo-random number, the same in every run. */
  const below = (limit: number) => (seed = (seed * 48_271) % 2_147_483_647) % limit
  const check = (owner: string) =>
    expect(store.list('goals', owner)).toEqual(store.all(owner).map(({ doc }) => doc))
  function act(depth: number) {
    const owner = ['ann', 'ben'][below(2)]!
    const id = String(below(6))
    const kind = below(10)
    if (kind < 4) store.put('goals', owner, id, { number: below(1000) })
    else if (kind < 6) store.remove('goals', owner, id)
    else if (kind === 6) store.removeOthers('goals', owner, id)
    else if (kind === 7) check(owner)
    else if (depth < 3) tryTransaction(depth + 1)
  }
  function tryTransaction(depth: number) {
    const work = () => {
      for (let left = below(8); left > 0; left--) act(depth)
      if (below(2)) throw new Error('refused')
    }
    try {
      store.transaction(work)
    } catch (error) {
      expect(error).toMatchObject({ message: 'refused' })
    }
  }
  for (let round = 0; round < 1000; round++) {
    tryTransaction(0)
    if (below(2)) check('ann')
  }
  store.close()
})

test('a full disk also undoes the surrounding transaction, in the file and in memory', () => {
  // The store doesn't give access to its database, whose size is limited below.
  const opened = vi.spyOn(Database.prototype, 'exec')
  const store = openStore(join(folder, 'full.db'))
  const database = opened.mock.contexts[0] as Database.Database
  opened.mockRestore()
  /** In memory and in the file. */
  const both = () => [store.list('goals', 'ann'), store.all('ann')]
  expect(both()).toEqual([[], []])
  let meanwhile: unknown
  const save = () =>
    store.transaction(() => {
      store.put('goals', 'ann', 'small', {})
      database.pragma(`max_page_count = ${String(database.pragma('page_count', { simple: true }))}`)
      const saveMore = () => store.transaction(() => store.put('goals', 'ann', 'large', 'x'.repeat(100_000)))
      expect(saveMore).toThrow('full')
      meanwhile = both()
    })
  expect(save).toThrow('no transaction is active')
  expect([meanwhile, both()]).toEqual([
    [[], []],
    [[], []],
  ])
  store.close()
})

test("names a file that can't be used, and what to do", () => {
  const file = (name: string) => join(folder, name)
  writeFileSync(file('notes.db'), 'These are notes, and no database. '.repeat(40))
  expect(() => openStore(file('notes.db'))).toThrow(
    `${file('notes.db')} is damaged or no data file of Velmora.`,
  )
  expect(() => openStore(file('notes.db/books.db'))).toThrow(`${file('notes.db/books.db')} can't be written.`)
  expect(() => openStore(folder)).toThrow(`${folder} can't be written.`)

  openStore(file('newer.db')).close()
  const newer = new Database(file('newer.db'))
  newer.exec('PRAGMA user_version = 2')
  expect(() => openStore(file('newer.db'))).toThrow(`${file('newer.db')} was written by a newer version`)
  expect(newer.pragma('user_version', { simple: true })).toBe(2)
  newer.close()

  openStore(file('held.db')).close()
  const viewer = new Database(file('held.db'))
  viewer.exec('BEGIN IMMEDIATE')
  expect(() => openStore(file('held.db'))).toThrow(`${file('held.db')} is locked by another program.`)
  viewer.close()
  openStore(file('held.db')).close()
})

// Root can write any file.
test.skipIf(process.getuid?.() === 0)('opens a file once it is writable', () => {
  const file = join(folder, 'protected.db')
  openStore(file).close()
  chmodSync(file, 0o400)
  expect(() => openStore(file)).toThrow(`${file} can't be written.`)
  chmodSync(file, 0o600)
  openStore(file).close()
})

// Windows has no file modes.
test.skipIf(process.platform === 'win32')("other users of the computer can't read the database", () => {
  const store = openStore(join(folder, 'own/books.db'))
  store.put('portfolios', 'ann', 'a', {})
  const files = readdirSync(join(folder, 'own')).map((name) => statSync(join(folder, 'own', name)))
  expect(files.map(({ mode }) => (mode & 0o777).toString(8))).toEqual(['600', '600', '600'])
  store.close()
})

test('deleting an account also removes its data from the file', () => {
  const file = join(folder, 'books.db')
  const store = openStore(file)
  for (const owner of ['ann', 'ben']) store.put('portfolios', owner, 'a', { name: `Savings of ${owner}` })
  store.removeAll('ann')
  store.close()
  const text = readFileSync(file, 'latin1')
  expect(['ann', 'ben'].map((owner) => text.includes(`Savings of ${owner}`))).toEqual([false, true])
})

test('a committed write survives a process that is killed during later writes', async () => {
  const file = join(folder, 'killed.db')
  const writer = `
    import { writeSync } from 'node:fs'
    import { openStore } from './backend/storage/store.ts'
    const store = openStore(${JSON.stringify(file)})
    for (let number = 0; ; number++) {
      store.transaction(() => {
        store.put('debit', 'ann', String(number), number)
        store.put('credit', 'ann', String(number), number)
      })
      writeSync(1, number + '\\n')
    }`
  const child = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', writer], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = new Promise((resolve) => child.on('exit', resolve))
  const answered: number[] = []
  for await (const line of createInterface({ input: child.stdout })) {
    answered.push(Number(line))
    if (answered.length === 100) child.kill('SIGKILL')
  }
  await ended

  const store = openStore(file)
  const debits = store.list<number>('debit', 'ann')
  expect(answered.length).toBeGreaterThanOrEqual(100)
  expect(debits.slice(0, answered.length)).toEqual(answered)
  expect(store.list('credit', 'ann')).toEqual(debits)
  store.close()
}, 30_000)
