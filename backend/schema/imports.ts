import type { ImportRecord } from '../../src/api/imports'

/** A stored import. The digest identifies the same file or pictures. */
export type StoredImport = ImportRecord & { digest?: string }
