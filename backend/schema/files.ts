import type { ExportFile } from '../../src/api/imports'
import type { PolicyAttachment } from '../../src/api/insurance'

/** A file that its owner may open outside of the app, where nobody is signed in. */
export interface SignedFile {
  id: string
  /** Seals the addresses under which it can be fetched for a while. */
  secret: string
}

/** An export that waits in the app, as it is kept; its bytes lie apart. */
export interface StoredExport extends ExportFile {
  secret: string
}

/** A file as it is kept; its bytes lie apart, so that lists don't read them. */
export interface StoredFile extends PolicyAttachment, SignedFile {
  policy_id: string
}

/** The right to upload one picture; the picture itself takes its place. */
export interface Upload {
  key: string
  /** When the right was given; missing in older data. */
  at?: string
  /** Base64 of the picture, once it is there. */
  content?: string
}
