import type { CallOptions } from '@/utils/call'
import type { BaseVersion } from '@/utils/ledgerVersion'

/**
 * Options for each request of `Mutation.send`. If it sends several to the same URL, each needs its own idempotency key,
 * derived from this one.
 */
export type MutationContext = Pick<CallOptions, 'key' | 'baseVersion' | 'owner' | 'errorDisplay' | 'timeout'>

/** A write, with all that is needed to repeat it safely. */
export interface Mutation<Stored, Duplicate> {
  /** The record's name in messages, e.g. "这笔记录". */
  name: string
  /**
   * The confirmed form data. After an attempt without a response, an equal draft means a retry, not a second entry;
   * without a draft, each call of `mutate` is a new write. Read again after `check`, which may still change the draft.
   *
   * If several records share one `useMutation`, e.g. in a list, the draft must contain the record's id. Otherwise a
   * change to a second record during a save counts as a repeated tap, and is ignored without a message.
   */
  draft?: unknown
  send(context: MutationContext): Promise<Stored>
  /** A last check or question before sending; false cancels. */
  check?(): Promise<boolean>
  /**
   * Looks for an equal entry in the ledger. A mutation that adds an entry needs this or `undo`; one with neither
   * counts as an update, which is safe to repeat.
   */
  findDuplicate?(): Promise<Duplicate | null | undefined>
  /**
   * Asks whether to save although there is an equal entry. Without it, the user is only asked if that entry may come
   * from an earlier attempt without a response.
   */
  allowDuplicate?(duplicate: Duplicate): Promise<boolean>
  /**
   * Deletes what this mutation stored. Needed when an attempt got no response, and the user then saves something
   * else in its place.
   */
  undo?(stored: Exclude<Stored, void>, context: MutationContext): Promise<unknown>
  /** Only one such record can exist, so the user isn't asked whether to keep both. */
  isUnique?: boolean
  /**
   * Identifies the record that is written, e.g. the day of a valuation. A later mutation with the same key overwrites
   * the record without asking the user.
   */
  recordKey?: string
  /** Runs after saving, even if the page was closed meanwhile: to notify other pages and save related data. */
  onSuccess?(stored: Stored | undefined): unknown
  /** The message if the backend rejects the write without a reason. */
  errorText?: string
  /** Shows why the backend rejected the write. Default: a toast. */
  showError?(text: string): void
}

export type AnyMutation = Mutation<unknown, unknown>

export interface Attempt {
  /** The idempotency key. */
  key: string
  baseVersion: BaseVersion
  /** The id of the user who saves. */
  owner: string
  /** The draft as text, to compare it with the next one. */
  content: string
  /** How often the form had been opened when this attempt was made. */
  opening: number
  /** All mutations that were sent with this idempotency key, newest last. The backend stores only one of them. */
  mutations: AnyMutation[]
  /** There was an equal entry before, so finding one doesn't mean that this attempt was stored. */
  hadDuplicate: boolean
}
