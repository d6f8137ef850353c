import { randomBytes } from 'node:crypto'
import { openDataFile, patience } from './dataFile'

/** JSON documents by collection, owner and id. A finished write survives a crash. */
export interface Store {
  get<T>(collection: string, owner: string, id: string): T | undefined
  /** In insertion order. The result is cached, so the documents are frozen: to change one, `put` a new one. */
  list<T>(collection: string, owner: string): T[]
  /** The documents of all owners, in insertion order. */
  listAll<T>(collection: string): T[]
  count(collection: string, owner: string): number
  /** In insertion order; for documents that don't contain their own id. */
  ids(collection: string, owner: string): string[]
  /** All documents of an owner, in insertion order. */
  all(owner: string): { collection: string; id: string; doc: unknown }[]
  /** The owner of the document with this id, for sign-in, when the user isn't known yet. */
  ownerOf(collection: string, id: string): string | undefined
  /** Inserts the document, or replaces the one with this id, which keeps its position. */
  put(collection: string, owner: string, id: string, doc: unknown): void
  /** False if there was no such document. */
  remove(collection: string, owner: string, id: string): boolean
  /** Removes the owner's documents in this collection, except this one. */
  removeOthers(collection: string, owner: string, id: string): void
  removeAll(owner: string): void
  /** Gives the documents of a collection to another owner without reading them, as files are large. */
  move(collection: string, owner: string, newOwner: string): void
  /** Removes the documents of all owners whose field `at` is before `moment`; returns their number. */
  removeBefore(collection: string, moment: string): number
  /** Commits all writes in `work`, or none if it throws. Transactions can be nested. */
  transaction<T>(work: () => T): T
  /**
   * Incremented when writes of this owner are rolled back, or any owner is removed, as this one may have taken over the
   * documents. Clear caches that are built from the owner's documents then.
   */
  revision(owner: string): number
  /** Incremented by every write, including removals. */
  writes(): number
  newId(): string
  /** Moves recent writes from SQLite's write-ahead log into the data file, as a copy of the file alone lacks them. */
  completeFile(): void
  close(): void
}

const schema = `
  CREATE TABLE IF NOT EXISTS documents (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    collection TEXT NOT NULL,
    owner TEXT NOT NULL,
    id TEXT NOT NULL,
    doc TEXT NOT NULL,
    UNIQUE (collection, owner, id)
  );
  CREATE INDEX IF NOT EXISTS documents_by_id ON documents (collection, id);
  CREATE INDEX IF NOT EXISTS documents_by_owner ON documents (owner, collection);
`

function deepFreeze<Doc>(doc: Doc): Doc {
  if (typeof doc === 'object' && doc) Object.values(Object.freeze(doc)).forEach(deepFreeze)
  return doc
}

export function openStore(file: string): Store {
  const database = openDataFile(file, schema)

  const key = 'collection = ? AND owner = ? AND id = ?'
  const select = database.prepare(`SELECT doc FROM documents WHERE ${key}`).pluck()
  const selectAll = database
    .prepare('SELECT id, doc FROM documents WHERE collection = ? AND owner = ? ORDER BY position')
    .raw()
  const selectEverybodys = database
    .prepare('SELECT doc FROM documents WHERE collection = ? ORDER BY position')
    .pluck()
  const countAll = database
    .prepare('SELECT count(*) FROM documents WHERE collection = ? AND owner = ?')
    .pluck()
  const selectIds = database
    .prepare('SELECT id FROM documents WHERE collection = ? AND owner = ? ORDER BY position')
    .pluck()
  const selectOwned = database.prepare(
    'SELECT collection, id, doc FROM documents WHERE owner = ? ORDER BY position',
  )
  const selectOwner = database.prepare('SELECT owner FROM documents WHERE collection = ? AND id = ?').pluck()
  const upsert = database.prepare(
    `INSERT INTO documents (collection, owner, id, doc) VALUES (?, ?, ?, ?)
     ON CONFLICT (collection, owner, id) DO UPDATE SET doc = excluded.doc`,
  )
  const deleteOne = database.prepare(`DELETE FROM documents WHERE ${key}`)
  const deleteOthers = database.prepare(
    'DELETE FROM documents WHERE collection = ? AND owner = ? AND id <> ?',
  )
  const changeOwner = database.prepare('UPDATE documents SET owner = ? WHERE collection = ? AND owner = ?')
  const deleteOwned = database.prepare('DELETE FROM documents WHERE owner = ?')
  const deleteBefore = database.prepare(
    "DELETE FROM documents WHERE collection = ? AND json_extract(doc, '$.at') < ?",
  )

  let writes = 0
  let removedOwners = 0
  const revisions = new Map<string, number>()
  /**
   * The cache of `list`, by id. Writes update it: when many entries are due, e.g. after a holiday, reading the whole
   * list again for each would take seconds.
   */
  const lists = new Map<string, Map<string, unknown>>()
  const cachedList = (collection: string, owner: string) => lists.get(`${collection} ${owner}`)

  /** Functions that undo the running transaction's writes in `lists` if it fails. */
  const undoSteps: { owner: string; undo: () => void }[] = []
  function noteWrite(owner: string, undo: () => void) {
    writes += 1
    if (database.inTransaction) undoSteps.push({ owner, undo })
  }
  /** Removes the cached lists whose key contains `part`: a collection, an owner or both, with the space between. */
  function forgetLists(part: string, owner: string) {
    const forget = () => {
      for (const key of lists.keys()) if (key.includes(part)) lists.delete(key)
    }
    forget()
    noteWrite(owner, forget)
  }
  /** Undoes the writes since `start`. The latest come first, as several may concern the same document. */
  function undoFrom(start: number) {
    for (const { owner, undo } of undoSteps.splice(start).reverse()) {
      undo()
      writes += 1
      revisions.set(owner, (revisions.get(owner) ?? 0) + 1)
    }
  }

  let isLogLeft = false
  /** Removed data stays readable in SQLite's write-ahead log until the log is truncated. */
  function emptyLog() {
    if (database.inTransaction) return
    try {
      // Requests mustn't wait for another program that reads the file.
      database.exec('PRAGMA busy_timeout = 0')
      database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
      isLogLeft = false
    } catch {
      // The disk may be full. The data is removed all the same, and the next transaction tries again.
    } finally {
      database.exec(`PRAGMA busy_timeout = ${patience}`)
    }
  }

  return {
    get<T>(collection: string, owner: string, id: string) {
      const text = select.get(collection, owner, id) as string | undefined
      return text === undefined ? undefined : (JSON.parse(text) as T)
    },
    list<T>(collection: string, owner: string) {
      let cached = cachedList(collection, owner)
      if (!cached) {
        const rows = selectAll.all(collection, owner) as [id: string, text: string][]
        cached = new Map(rows.map(([id, text]) => [id, deepFreeze(JSON.parse(text))]))
        lists.set(`${collection} ${owner}`, cached)
      }
      return [...cached.values()] as T[]
    },
    listAll<T>(collection: string) {
      return (selectEverybodys.all(collection) as string[]).map((text) => JSON.parse(text) as T)
    },
    count: (collection, owner) => countAll.get(collection, owner) as number,
    ids: (collection, owner) => selectIds.all(collection, owner) as string[],
    all: (owner) =>
      (selectOwned.all(owner) as { collection: string; id: string; doc: string }[]).map((row) => ({
        ...row,
        doc: JSON.parse(row.doc) as unknown,
      })),
    ownerOf: (collection, id) => selectOwner.get(collection, id) as string | undefined,
    put(collection, owner, id, doc) {
      const text = JSON.stringify(doc)
      upsert.run(collection, owner, id, text)
      const cached = cachedList(collection, owner)
      const before = cached?.get(id)
      cached?.set(id, deepFreeze(JSON.parse(text)))
      noteWrite(owner, () => {
        // If the list wasn't cached before, it may have been read since.
        if (!cached) lists.delete(`${collection} ${owner}`)
        else if (before === undefined) cachedList(collection, owner)?.delete(id)
        // A copy, as figures that were calculated during the transaction may be cached for the same object.
        else cachedList(collection, owner)?.set(id, deepFreeze(structuredClone(before)))
      })
    },
    remove(collection, owner, id) {
      const removed = deleteOne.run(collection, owner, id).changes > 0
      cachedList(collection, owner)?.delete(id)
      // The list must be read again, so that the document returns to its position.
      if (removed) noteWrite(owner, () => lists.delete(`${collection} ${owner}`))
      return removed
    },
    removeOthers(collection, owner, id) {
      if (deleteOthers.run(collection, owner, id).changes > 0) forgetLists(`${collection} ${owner}`, owner)
    },
    removeAll(owner) {
      deleteOwned.run(owner)
      forgetLists(` ${owner}`, owner)
      removedOwners += 1
      isLogLeft = true
    },
    move(collection, owner, newOwner) {
      if (changeOwner.run(newOwner, collection, owner).changes === 0) return
      for (const changed of [owner, newOwner]) forgetLists(`${collection} ${changed}`, changed)
    },
    removeBefore(collection, moment) {
      const removed = deleteBefore.run(collection, moment).changes
      if (removed) forgetLists(`${collection} `, '')
      return removed
    },
    transaction: <T>(work: () => T) => {
      const start = undoSteps.length
      try {
        const result = database.transaction(work)()
        if (!database.inTransaction) undoSteps.length = 0
        if (isLogLeft) emptyLog()
        return result
      } catch (error) {
        // On a full disk, SQLite also rolls back the surrounding transaction.
        undoFrom(database.inTransaction ? start : 0)
        throw error
      }
    },
    revision: (owner) => removedOwners + (revisions.get(owner) ?? 0),
    writes: () => writes,
    // Starts with a letter, so that no id can be mistaken for a number.
    newId: () => `v${randomBytes(10).toString('hex')}`,
    completeFile: emptyLog,
    close: () => void database.close(),
  }
}
