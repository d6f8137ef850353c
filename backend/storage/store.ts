import { randomBytes } from 'node:crypto'
import { openDataFile } from './dataFile'

/** JSON documents by collection, owner and id. What a write has answered survives a crash. */
export interface Store {
  get<T>(collection: string, owner: string, id: string): T | undefined
  /** In the order in which the documents were first put. All who ask hold the same ones, which nobody can change. */
  list<T>(collection: string, owner: string): T[]
  /** Everybody's, in the same order. */
  listAll<T>(collection: string): T[]
  count(collection: string, owner: string): number
  /** The ids of these documents, where they say what the documents don't. */
  ids(collection: string, owner: string): string[]
  /** Everything that this owner has, in the order in which it was first put. */
  all(owner: string): { collection: string; id: string; doc: unknown }[]
  /** Who has the document with this id: for sign-in, where nobody is known yet. */
  ownerOf(collection: string, id: string): string | undefined
  /** Adds the document, or replaces the one with this id in its place. */
  put(collection: string, owner: string, id: string, doc: unknown): void
  /** False when there was nothing to remove. */
  remove(collection: string, owner: string, id: string): boolean
  /** All of the owner's documents of the collection but this one. */
  removeOthers(collection: string, owner: string, id: string): void
  /** Everything that this owner has. */
  removeAll(owner: string): void
  /** Everybody's documents of the collection whose member `at` lies before that moment; tells how many. */
  removeBefore(collection: string, moment: string): number
  /** All writes of the work, or none when it throws. One may run within another. */
  transaction<T>(work: () => T): T
  /** Grows when writes were taken back: what is kept in memory beside the documents must be read anew. */
  revision(): number
  /** Grows with every document that is written or removed. */
  writes(): number
  newId(): string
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

function frozen<Doc>(doc: Doc): Doc {
  if (typeof doc === 'object' && doc) Object.values(Object.freeze(doc)).forEach(frozen)
  return doc
}

export function openStore(file: string): Store {
  const database = openDataFile(file, schema)

  const key = 'collection = ? AND owner = ? AND id = ?'
  const select = database.prepare(`SELECT doc FROM documents WHERE ${key}`).pluck()
  const selectAll = database
    .prepare('SELECT doc FROM documents WHERE collection = ? AND owner = ? ORDER BY position')
    .pluck()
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
  const deleteOwned = database.prepare('DELETE FROM documents WHERE owner = ?')
  const deleteBefore = database.prepare(
    "DELETE FROM documents WHERE collection = ? AND json_extract(doc, '$.at') < ?",
  )

  let writes = 0
  let revision = 0
  /** What was read of an owner's collection, until it is written to. */
  const lists = new Map<string, unknown[]>()
  const nameOf = (collection: string, owner: string) => `${collection} ${owner}`
  function noteWrite(collection: string, owner: string) {
    lists.delete(nameOf(collection, owner))
    writes += 1
  }
  function noteWrites() {
    lists.clear()
    writes += 1
  }

  let isLogLeft = false
  /** What somebody had can be read in the log beside the file until that is emptied. */
  function emptyLog() {
    if (!isLogLeft || database.inTransaction) return
    try {
      database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
      isLogLeft = false
    } catch {
      // The disk may be full. What was asked for is done, and the next change tries again.
    }
  }

  return {
    get<T>(collection: string, owner: string, id: string) {
      const text = select.get(collection, owner, id) as string | undefined
      return text === undefined ? undefined : (JSON.parse(text) as T)
    },
    list<T>(collection: string, owner: string) {
      const name = nameOf(collection, owner)
      let found = lists.get(name)
      if (!found) {
        found = (selectAll.all(collection, owner) as string[]).map((text) => frozen(JSON.parse(text)))
        lists.set(name, found)
      }
      return [...found] as T[]
    },
    listAll<T>(collection: string) {
      return (selectEverybodys.all(collection) as string[]).map((text) => JSON.parse(text) as T)
    },
    count: (collection, owner) => countAll.get(collection, owner) as number,
    ids: (collection, owner) => selectIds.all(collection, owner) as string[],
    all: (owner) =>
      (selectOwned.all(owner) as { collection: string; id: string; doc: string }[]).map((found) => ({
        ...found,
        doc: JSON.parse(found.doc) as unknown,
      })),
    ownerOf: (collection, id) => selectOwner.get(collection, id) as string | undefined,
    put(collection, owner, id, doc) {
      upsert.run(collection, owner, id, JSON.stringify(doc))
      noteWrite(collection, owner)
    },
    remove(collection, owner, id) {
      const removed = deleteOne.run(collection, owner, id).changes > 0
      if (removed) noteWrite(collection, owner)
      return removed
    },
    removeOthers(collection, owner, id) {
      if (deleteOthers.run(collection, owner, id).changes > 0) noteWrite(collection, owner)
    },
    removeAll(owner) {
      deleteOwned.run(owner)
      noteWrites()
      revision += 1
      isLogLeft = true
    },
    removeBefore(collection, moment) {
      const removed = deleteBefore.run(collection, moment).changes
      if (removed) noteWrites()
      return removed
    },
    transaction: <T>(work: () => T) => {
      const before = writes
      try {
        const result = database.transaction(work)()
        emptyLog()
        return result
      } catch (error) {
        // A refusal before the first write leaves everything in memory as right as it was.
        if (writes !== before) {
          noteWrites()
          revision += 1
        }
        throw error
      }
    },
    revision: () => revision,
    writes: () => writes,
    // A letter first: such an id can't be taken for a number anywhere.
    newId: () => `v${randomBytes(10).toString('hex')}`,
    close: () => void database.close(),
  }
}
