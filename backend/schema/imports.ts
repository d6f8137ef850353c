import type { ImportRecord } from '../../src/api/imports'

/** An import as it is kept; the same file, or the same pictures, are known by their digest. */
export type StoredImport = ImportRecord & { digest?: string }
