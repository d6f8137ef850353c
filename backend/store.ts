import { randomBytes } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'

export interface Found<T> {
  owner: string
  doc: T
}

/** JSON documents by collection, owner and id. What a write has answered survives a crash. */
export interface Store {
  get<T>(collection: string, owner: string, id: string): T | undefined
  /** In the order in which the documents were first put. */
  list<T>(collection: string, owner: string): T[]
  count(collection: string, owner: string): number
  /** The document with this id, whoever owns it: for sign-in, where the owner isn't known yet. */
  find<T>(collection: string, id: string): Found<T> | undefined
  /** Adds the document, or replaces the one with this id in its place. */
  put(collection: string, owner: string, id: string, doc: unknown): void
  /** False when there was nothing to remove. */
  remove(collection: string, owner: string, id: string): boolean
  /** Everything that this owner has. */
  removeAll(owner: string): void
  /** All writes of the work, or none when it throws. */
  transaction<T>(work: () => T): T
  /** Grows with every write for this owner, so that figures worked out from the documents can be kept. */
  revision(owner: string): number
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

export function openStore(file: string): Store {
  if (file !== ':memory:') mkdirSync(dirname(file), { recursive: true })
  const database = new Database(file)
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = FULL')
  database.exec(schema)

  const key = 'collection = ? AND owner = ? AND id = ?'
  const select = database.prepare(`SELECT doc FROM documents WHERE ${key}`).pluck()
  const selectAll = database
    .prepare('SELECT doc FROM documents WHERE collection = ? AND owner = ? ORDER BY position')
    .pluck()
  const countAll = database
    .prepare('SELECT count(*) FROM documents WHERE collection = ? AND owner = ?')
    .pluck()
  const selectAnywhere = database.prepare('SELECT owner, doc FROM documents WHERE collection = ? AND id = ?')
  const upsert = database.prepare(
    `INSERT INTO documents (collection, owner, id, doc) VALUES (?, ?, ?, ?)
     ON CONFLICT (collection, owner, id) DO UPDATE SET doc = excluded.doc`,
  )
  const deleteOne = database.prepare(`DELETE FROM documents WHERE ${key}`)
  const deleteOwned = database.prepare('DELETE FROM documents WHERE owner = ?')

  const writes = new Map<string, number>()
  let rollbacks = 0
  const touch = (owner: string) => writes.set(owner, (writes.get(owner) ?? 0) + 1)

  return {
    get<T>(collection: string, owner: string, id: string) {
      const text = select.get(collection, owner, id) as string | undefined
      return text === undefined ? undefined : (JSON.parse(text) as T)
    },
    list<T>(collection: string, owner: string) {
      return (selectAll.all(collection, owner) as string[]).map((text) => JSON.parse(text) as T)
    },
    count: (collection, owner) => countAll.get(collection, owner) as number,
    find<T>(collection: string, id: string) {
      const row = selectAnywhere.get(collection, id) as { owner: string; doc: string } | undefined
      return row && { owner: row.owner, doc: JSON.parse(row.doc) as T }
    },
    put(collection, owner, id, doc) {
      upsert.run(collection, owner, id, JSON.stringify(doc))
      touch(owner)
    },
    remove(collection, owner, id) {
      const removed = deleteOne.run(collection, owner, id).changes > 0
      if (removed) touch(owner)
      return removed
    },
    removeAll(owner) {
      deleteOwned.run(owner)
      touch(owner)
    },
    transaction: <T>(work: () => T) => {
      try {
        return database.transaction(work)()
      } catch (error) {
        rollbacks += 1
        throw error
      }
    },
    revision: (owner) => (writes.get(owner) ?? 0) + rollbacks,
    // A letter first: such an id can't be taken for a number anywhere.
    newId: () => `v${randomBytes(10).toString('hex')}`,
    close: () => void database.close(),
  }
}
