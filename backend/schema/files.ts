import type { ExportFile } from '../../src/api/imports'
import type { PolicyAttachment } from '../../src/api/insurance'

/** A file that can be opened outside of the app with a signed URL, without signing in. */
export interface SignedFile {
  id: string
  /** The key that signs the file's URLs. */
  secret: string
}

/** An exported file. Its content is stored separately. */
export interface StoredExport extends ExportFile {
  secret: string
}

/** An attachment. Its content is stored separately, so that lists needn't read it. */
export interface StoredFile extends PolicyAttachment, SignedFile {
  policy_id: string
}

/** A ticket for uploading one picture, and later the picture itself. */
export interface Upload {
  key: string
  /** When the ticket was created; missing in old data. */
  at?: string
  /** The picture in base64, once uploaded. */
  content?: string
}
