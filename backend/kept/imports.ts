import type { ImportRecord } from '../../src/records/imports'

/** An import as it is kept; the same file is known by its digest. */
export type StoredImport = ImportRecord & { digest?: string }
