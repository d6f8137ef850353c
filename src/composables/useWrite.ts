import { computed, onScopeDispose, shallowRef } from 'vue'
import { showDialog, showToast } from '@/platform/dialogs'
import { isUnclear, patience, type CallOptions } from '@/utils/call'
import { clientErrorToasts } from '@/utils/errorCode'
import { randomId } from '@/utils/randomId'
import { isCutOff, keepsIdempotencyKeys } from '@/utils/request'
import { serverReason, showInfo } from '@/utils/toast'

/** What a call of a write needs to belong to it; every call of the write is handed the same. */
export type Once = Pick<CallOptions, 'key' | 'errorDisplay' | 'timeout'>

export interface WriteJob<Stored, Same> {
  /** What is written, as its user would call it: "这笔记录". */
  name: string
  /**
   * What was confirmed. The same draft again is the same entry; without one, every press is a new write. Read after
   * `check`, whose questions may still change it.
   */
  draft?: unknown
  send(once: Once): Promise<Stored>
  /** Whether the last look allows the write; the button stays taken meanwhile. */
  check?(): Promise<boolean>
  /** An entry of the books like this one. */
  findSame?(): Promise<Same | null | undefined>
  /**
   * True when the user says that theirs is another one. Without it an entry like this one stands in no way, unless it
   * may be the one whose fate was unknown.
   */
  confirmSame?(same: Same): Promise<boolean>
  /** What other pages must learn, also when this one was left. */
  onStored?(stored: Stored | undefined): void
  /** Said when the service refuses without a reason. */
  refused?: string
}

/** What was stored; without an answer when only a look into the books told that it was. */
export interface Written<Stored> {
  answer: Stored | undefined
}

interface Unclear {
  key: string
  content: string
  /** Of the form. */
  opening: number
  job: WriteJob<unknown, unknown>
}

/**
 * Writes what a user confirmed, once, and tells the truth about an unclear end. Resolves with nothing when it wasn't
 * stored (the user has been told) or when its page was left meanwhile: what follows a write belongs to its page.
 * With `single`, such as for the form of one new entry, nothing more is written until `begin`.
 */
export function useWrite({ single = false } = {}) {
  const isWriting = shallowRef(false)
  const isStored = shallowRef(false)
  /** An entry whose fate nobody knows; trying it again keeps its key. */
  let unclear: Unclear | undefined
  /** Raised when the form is opened for another entry, or gone: what was sent before is not its business. */
  let opening = 0
  onScopeDispose(() => void opening++)

  async function write<Stored, Same = unknown>(
    job: WriteJob<Stored, Same>,
  ): Promise<Written<Stored> | undefined> {
    if (isWriting.value || (single && isStored.value)) return undefined
    isWriting.value = true
    const mine = opening
    try {
      if (await isCutOff()) return void showInfo(clientErrorToasts.E901)
      const written = await run(job)
      if (!written) return undefined
      job.onStored?.(written.answer)
      if (mine !== opening) return undefined
      isStored.value = true
      return written
    } finally {
      isWriting.value = false
    }
  }

  async function run<Stored, Same>(job: WriteJob<Stored, Same>): Promise<Written<Stored> | undefined> {
    if (job.check && !(await job.check())) return undefined
    const content = job.draft === undefined ? randomId() : JSON.stringify(job.draft)
    const isAlike = unclear?.content === content
    // In a form that was opened anew, what was filled in alike may be the same entry or another one.
    const isSecondTry = isAlike && unclear?.opening === opening
    if (!isAlike && !(await isSettled())) return undefined
    // With keys the books matter only to a question for the user.
    const asks = !isSecondTry && (isAlike || job.confirmSame !== undefined)
    const known = asks || !keepsIdempotencyKeys() ? await look(job) : null
    if (known === 'unknown' && isAlike) {
      showToast({ title: '网络不稳，还无法核对上次是否已记上，请稍后再试', duration: 3000 })
      return undefined
    }
    if (known && known !== 'unknown') {
      const isAnother = job.confirmSame?.(known) ?? (!isAlike || wantsAnother(job.name))
      if (!(await isAnother)) return undefined
    }
    const key = isSecondTry && unclear ? unclear.key : randomId()
    return send(job, { key, content, opening, job: job as WriteJob<unknown, unknown> }, Boolean(known))
  }

  /** Before another entry: an earlier one that may be stored is looked for, so that it isn't written under both. */
  async function isSettled(): Promise<boolean> {
    const earlier = unclear?.job
    if (!earlier?.findSame) return true
    const same = await look(earlier)
    if (same === 'unknown') {
      showToast({ title: '网络不稳，还无法核对上次是否已记上，请稍后再试', duration: 3000 })
      return false
    }
    if (same && !((await earlier.confirmSame?.(same)) ?? true)) return false
    unclear = undefined
    return true
  }

  async function send<Stored, Same>(
    job: WriteJob<Stored, Same>,
    attempt: Unclear,
    hadSame: boolean,
  ): Promise<Written<Stored> | undefined> {
    try {
      const answer = await job.send({ key: attempt.key, errorDisplay: 'silent', timeout: patience })
      unclear = undefined
      return { answer }
    } catch (failure) {
      console.error(`[Write] ${job.name}:`, failure)
      if (!isUnclear(failure)) {
        unclear = undefined
        tellRefusal(failure, job)
        return undefined
      }
      unclear = attempt
      // Somebody else has signed in meanwhile: the books are not theirs to look into.
      if (hasBeenTold(failure)) return undefined
    }
    if (!keepsIdempotencyKeys() && job.findSame && !hadSame) {
      const same = await look(job)
      if (same && same !== 'unknown') {
        unclear = undefined
        return { answer: undefined }
      }
    }
    return (await wantsAnotherTry(job.name)) ? send(job, attempt, hadSame) : undefined
  }

  return {
    write,
    isWriting: computed(() => isWriting.value),
    /** The button rests: a write runs, or the one entry of this form is stored. */
    isTaken: computed(() => isWriting.value || (single && isStored.value)),
    /** The form is opened for another entry. */
    begin() {
      opening += 1
      isStored.value = false
    },
  }
}

async function look<Same>({
  findSame,
}: Pick<WriteJob<unknown, Same>, 'findSame'>): Promise<Same | null | 'unknown'> {
  try {
    return (await findSame?.()) ?? null
  } catch (failure) {
    console.warn('[Write] 查重失败:', failure)
    return 'unknown'
  }
}

/** An expired sign-in needs no words: the sign-in page is open already. */
function tellRefusal(failure: unknown, { name, refused }: { name: string; refused?: string }): void {
  if ((failure as { statusCode?: number }).statusCode === 401) return
  showInfo(serverReason(failure) || refused || `${name}没有保存，请重试`)
}

const hasBeenTold = (failure: unknown) =>
  (failure as { _errorNotified?: boolean } | null)?._errorNotified === true

async function wantsAnother(name: string): Promise<boolean> {
  const { confirm } = await showDialog({
    title: '刚才已经保存了',
    content: `${name}刚才没有等到结果，现在核对到已经保存。还要再记一笔一样的吗？`,
    cancelText: '不用了',
    confirmText: '再记一笔',
  })
  return confirm
}

async function wantsAnotherTry(name: string): Promise<boolean> {
  const isSafe = keepsIdempotencyKeys()
  const { confirm } = await showDialog({
    title: '还没有等到结果',
    content: isSafe
      ? `网络不稳，${name}可能已经保存。再试一次不会重复记录。`
      : `网络不稳，${name}可能已经保存。请先核对，确认没有再提交一次。`,
    cancelText: '稍后再说',
    confirmText: isSafe ? '再试一次' : '再提交一次',
  })
  return confirm
}
