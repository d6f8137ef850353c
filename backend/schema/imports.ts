import type { ImportRecord } from '../../src/api/imports'

/** A stored import. `digest` identifies its file or pictures, to recognise a repeated import. */
export type StoredImport = ImportRecord & { digest?: string }
