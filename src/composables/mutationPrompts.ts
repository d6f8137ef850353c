import { showActionSheet, showDialog } from '@/platform/dialogs'
import { statusOf, type HttpResponse } from '@/platform/http'
import { showSystemErrorModal } from '@/utils/errorCode'
import { supportsIdempotencyKeys, systemErrorOf } from '@/utils/request'
import { messageOf, serverReason, showInfo } from '@/utils/toast'
import type { AnyMutation } from './mutation'

/**
 * What `useMutation` tells and asks the user. The questions are about an entry whose save got no response: each names
 * the entry and says what is known about it.
 */

const choiceTexts = { replace: '替换刚才保存的', both: '两次都保留' }
type RetryChoice = keyof typeof choiceTexts

/** Asks whether to replace the earlier entry, which is stored, or to keep both. Undefined if the user cancels. */
export async function chooseReplaceOrKeepBoth(
  name: string,
  offered: Partial<Record<RetryChoice, boolean>>,
): Promise<RetryChoice | undefined> {
  const choices = (Object.keys(choiceTexts) as RetryChoice[]).filter((choice) => offered[choice])
  const explanation = `${name}刚才没有等到结果，现在核对到已经保存。现在填的和刚才不一样：`
  const chosen = await showActionSheet(
    choices.map((choice) => choiceTexts[choice]),
    explanation,
  )
  return choices[chosen]
}

/** Asks whether to save again, although an earlier attempt may be stored and the app can't check that. */
export async function confirmUnknownOutcome(name: string): Promise<boolean> {
  const { confirm } = await showDialog({
    title: '刚才可能已经保存',
    content: `${name}刚才没有等到结果，现在也核对不了，可能已经保存。再保存一次可能会重复。`,
    cancelText: '稍后再说',
    confirmText: '仍要保存',
  })
  return confirm
}

/** Asks whether to store a second, equal entry. */
export async function confirmSecondEntry(name: string): Promise<boolean> {
  const { confirm } = await showDialog({
    title: '刚才已经保存了',
    content: `${name}刚才没有等到结果，现在核对到已经保存。还要再记一笔一样的吗？`,
    cancelText: '不用了',
    confirmText: '再记一笔',
  })
  return confirm
}

/** Asks whether to retry a request that got no response. */
export async function confirmRetry(name: string): Promise<boolean> {
  const isSafe = supportsIdempotencyKeys()
  const { confirm } = await showDialog({
    title: '还没有等到结果',
    content: isSafe
      ? `网络不稳，${name}可能已经提交成功。再试一次不会重复提交。`
      : `网络不稳，${name}可能已经提交成功。请先核对，确认没有再提交一次。`,
    cancelText: '稍后再说',
    confirmText: isSafe ? '再试一次' : '再提交一次',
  })
  return confirm
}

/** Shows why nothing was saved. Not for a 401: the sign-in page is open already. */
export function showSaveError(
  failure: unknown,
  { name = '', errorText = '', showError }: Partial<AnyMutation> = {},
): void {
  if (statusOf(failure) === 401) return
  const { data } = (failure ?? {}) as Partial<HttpResponse>
  const systemError = systemErrorOf(data)
  const isInternal = systemError?.show_to_user === false
  // Of an internal error, only the detail is meant for users.
  const reason = isInternal ? messageOf((data as { detail?: unknown }).detail) : serverReason(failure)
  const text = reason || errorText || `${name}没有保存，请重试`
  if (showError) return showError(text)
  const isShown = systemError && !isInternal && showSystemErrorModal(systemError)
  if (!isShown) showInfo(text)
}

export const hasShownError = (failure: unknown) =>
  (failure as { _errorNotified?: boolean } | null)?._errorNotified === true
