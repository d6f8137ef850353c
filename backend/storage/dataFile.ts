import Database from 'better-sqlite3'
import { accessSync, constants, existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Opens the database in this file, ready to be written; an error says what is wrong with it and what to do. */
export function openDataFile(file: string, schema: string): Database.Database {
  return explained(file, () => {
    const database = openDatabase(file)
    // Not by `pragma`, whose statements are left to be collected: a module that was compiled with Node.js 24.19 or
    // later ends the whole process then.
    database.exec('PRAGMA journal_mode = WAL')
    database.exec('PRAGMA synchronous = FULL')
    // Else what users delete, themselves included, could still be read from the file.
    database.exec('PRAGMA secure_delete = ON')
    // Always written: a file that can only be read is noticed now, not with the first entry.
    database.exec('PRAGMA user_version = 1')
    database.exec(schema)
    return database
  })
}

/**
 * Keeps every other backend away from this file until the answer is called or the process ends: each keeps the books
 * in memory, and would write over what the other one changed.
 */
export function claimDataFile(file: string): () => void {
  if (file === ':memory:') return () => {}
  // The same file may be known by several names.
  const claimFile = `${existsSync(file) ? realpathSync(file) : file}.claim`
  const claim = explained(claimFile, () => openDatabase(claimFile))
  try {
    claim.exec(`PRAGMA user_version = ${process.pid}`)
    claim.exec('BEGIN IMMEDIATE')
    return () => void claim.close()
  } catch (error) {
    const reason = isBusy(error) ? inUse(file, claim) : explain(claimFile, error)
    claim.close()
    throw new Error(reason, { cause: error })
  }
}

/** Who may not write to the claim can still read whose it is. */
const inUse = (file: string, claim: Database.Database) =>
  `${file} is in use: Velmora already runs as process ${String(claim.pragma('user_version', { simple: true }))}. ` +
  'Use that one, or end it first. Another DATA_FILE would start separate books.'

function openDatabase(file: string): Database.Database {
  if (file !== ':memory:' && !existsSync(file)) {
    mkdirSync(dirname(file), { recursive: true })
    // Nobody else on this computer reads the books; what the database keeps beside them gets the same rights.
    writeFileSync(file, '', { flag: 'a', mode: 0o600 })
  }
  // The database would open what can only be read, and leave a file beside it that can't be written later, either.
  if (file !== ':memory:') accessSync(file, constants.W_OK)
  return new Database(file, { timeout: 1000 })
}

/** Does what reads or writes the file; where that fails because of it, the error says what to do. */
export function explained<T>(file: string, work: () => T): T {
  try {
    return work()
  } catch (error) {
    throw isAboutFile(error) ? new Error(explain(file, error), { cause: error }) : error
  }
}

const codeOf = (error: unknown) => String((error as { code?: unknown } | null)?.code)
/** Of the database, of the system, or of a record that is no JSON any more. */
const isAboutFile = (error: unknown) =>
  isOfDataFile(error) || /^E[A-Z]+$/.test(codeOf(error)) || error instanceof SyntaxError
export const isOfDataFile = (error: unknown) => codeOf(error).startsWith('SQLITE_')
/** Nothing of the change was stored. */
export const isDiskFull = (error: unknown) => codeOf(error) === 'SQLITE_FULL'
const isBusy = (error: unknown) => codeOf(error).startsWith('SQLITE_BUSY')

function explain(file: string, error: unknown): string {
  const code = codeOf(error)
  if (isBusy(error)) return `${file} is locked by another program. Close it there, then start again.`
  if (/^(SQLITE_(READONLY|CANTOPEN|PERM)|EACCES|EPERM|EROFS|EEXIST|ENOTDIR|ENOENT)/.test(code))
    return `${file} can't be written. Allow writing to it and its folder, or set DATA_FILE to another place.`
  if (/^(SQLITE_(FULL|IOERR)|ENOSPC)/.test(code))
    return `${file} can't be stored. Make room on the disk, then start again.`
  return `${file} is damaged or no data file of Velmora. Put a backup in its place, or move it away to start anew.`
}
