import Database from 'better-sqlite3'
import { accessSync, constants, existsSync, mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** How long to wait for another program that uses the file, in milliseconds. */
export const patience = 1000

/** The version of the data format. Increase it if earlier versions of Velmora can't read the changed data. */
const formatVersion = 1

const newerMessage = (file: string) =>
  `${file} was written by a newer version of Velmora. Use that version, or set DATA_FILE to another file.`

/** Opens the database for writing. If that fails, the error explains what to do. */
export function openDataFile(file: string, schema: string): Database.Database {
  return explained(file, () => {
    const database = openDatabase(file)
    // Don't use `database.pragma`: its statements are freed by garbage collection, which crashes the process if the
    // module was compiled with Node.js 24.19 or later. `exec` returns no rows, so a function reads the stored version.
    database.function('refuse_newer', (stored) => {
      if (Number(stored) > formatVersion) throw new Error(newerMessage(file))
      return null
    })
    database.exec('SELECT refuse_newer(user_version) FROM pragma_user_version')
    database.exec('PRAGMA journal_mode = WAL')
    database.exec('PRAGMA synchronous = FULL')
    // Otherwise, deleted data could still be read from the file.
    database.exec('PRAGMA secure_delete = ON')
    // Writes something, so that a read-only file is detected now.
    database.exec(`PRAGMA user_version = ${formatVersion}`)
    database.exec(schema)
    return database
  })
}

/**
 * Prevents a second backend from opening this file, until the returned function is called or the process ends: each
 * keeps the data in memory, and would overwrite the other's changes.
 */
export function claimDataFile(file: string): () => void {
  if (file === ':memory:') return () => {}
  // Links can give the same file several names.
  const claimFile = `${existsSync(file) ? realpathSync(file) : file}.claim`
  const claim = explained(claimFile, () => openDatabase(claimFile))
  try {
    claim.exec(`PRAGMA user_version = ${process.pid}`)
    claim.exec('BEGIN IMMEDIATE')
    return () => void claim.close()
  } catch (error) {
    const reason = isBusy(error) ? inUseMessage(file, claim) : explain(claimFile, error)
    claim.close()
    throw new Error(reason, { cause: error })
  }
}

/** The claim file contains the process id, which can be read while that process has locked the file. */
const inUseMessage = (file: string, claim: Database.Database) =>
  `${file} is in use: Velmora already runs as process ${String(claim.pragma('user_version', { simple: true }))}. ` +
  'Use that one, or end it first. Another DATA_FILE would start separate books.'

function openDatabase(file: string): Database.Database {
  if (file !== ':memory:' && !existsSync(file)) {
    mkdirSync(dirname(file), { recursive: true })
    // Only this user may read the file. SQLite gives its additional files the same rights.
    writeFileSync(file, '', { flag: 'a', mode: 0o600 })
  }
  // SQLite would open a read-only file, and create a read-only -shm file that prevents writing later.
  if (file !== ':memory:') accessSync(file, constants.W_OK)
  return new Database(file, { timeout: patience })
}

/** Runs `work`, and explains errors that concern the file. */
export function explained<T>(file: string, work: () => T): T {
  try {
    return work()
  } catch (error) {
    throw isAboutFile(error) ? new Error(explain(file, error), { cause: error }) : error
  }
}

const codeOf = (error: unknown) => String((error as { code?: unknown } | null)?.code)
/** An error of the database or the operating system, or a damaged document. */
const isAboutFile = (error: unknown) =>
  isDataFileError(error) || /^E[A-Z]+$/.test(codeOf(error)) || error instanceof SyntaxError
export const isDataFileError = (error: unknown) => codeOf(error).startsWith('SQLITE_')
/** Whether the disk was full. SQLite has rolled back the transaction then. */
export const isDiskFull = (error: unknown) => codeOf(error) === 'SQLITE_FULL'
const isBusy = (error: unknown) => codeOf(error).startsWith('SQLITE_BUSY')

function explain(file: string, error: unknown): string {
  const code = codeOf(error)
  if (isBusy(error)) return `${file} is locked by another program. Close it there, then start again.`
  if (/^(SQLITE_(READONLY|CANTOPEN|PERM)|EACCES|EPERM|EROFS|EEXIST|ENOTDIR|ENOENT)/.test(code))
    return `${file} can't be written. Allow writing to it and its folder, or set DATA_FILE to another place.`
  if (/^(SQLITE_(FULL|IOERR)|ENOSPC)/.test(code))
    return `${file} can't be stored. Make room on the disk, then start again.`
  // SQLite would apply a log that is left from the damaged file to the backup.
  const log = `${file}-wal`
  const both = existsSync(log) ? `it and ${log}` : 'it'
  return `${file} is damaged or no data file of Velmora. Move ${both} away. Then put a backup in its place, or start anew.`
}
