import type { OperatorThread } from '../../src/api/feedback'

/** A feedback with its conversation. It is deleted with its author's account. */
export interface StoredThread extends Omit<OperatorThread, 'last_reply_type'> {
  /** The ids of uploads. */
  images: string[]
}
