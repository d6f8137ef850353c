import type { OperatorThread } from '../../src/api/feedback'

/** A feedback with its conversation. It belongs to its user, and goes when the user goes. */
export interface StoredThread extends Omit<OperatorThread, 'last_reply_type'> {
  /** Keys of uploads here. */
  images: string[]
}
