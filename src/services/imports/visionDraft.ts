import type { VisionParseResult } from '@/api/imports'
import { readFile, storeFile } from '@/platform/files'
import { deleteSavedFiles, readSavedFiles, saveFiles } from '@/platform/savedFiles'
import { readItem, removeItem, storageKeys } from '@/platform/storage'
import { storage, userScopedKey, type User } from '@/utils/storage'
import { draftLasts } from './history'
import type { VisionImportItem } from './visionRows'

/** An unconfirmed import from pictures. The pictures are stored separately, under the same name. */
export interface VisionImportDraft {
  items: VisionImportItem[]
  summary: VisionParseResult['summary']
  portfolioId: string
  visionLogId: string
  savedAt: number
}

const prefix = 'vision_import_draft_' as const
const nameOf = (recordId: string, user: User) => userScopedKey(`${prefix}${recordId}`, user)
/** Pictures that can't be stored are only logged, as the draft is also useful without them. */
const warn = (error: unknown) => console.warn('[Import] 截图未能保存:', error)

export function saveVisionDraft(
  recordId: string,
  draft: Omit<VisionImportDraft, 'savedAt'>,
  user: User,
): void {
  if (recordId) storage.keep(`${prefix}${recordId}`, { ...draft, savedAt: Date.now() }, user)
}

export async function saveDraftPictures(recordId: string, paths: string[], user: User): Promise<void> {
  const files = await Promise.all(paths.map(readFile))
  const readable = files.filter((file) => file !== undefined)
  await saveFiles(nameOf(recordId, user), readable).catch(warn)
}

export function readVisionDraft(recordId: string, user: User): VisionImportDraft | undefined {
  const draft = storage.get(`${prefix}${recordId}`, user) as VisionImportDraft | undefined
  const isFresh = draft && Date.now() - (draft.savedAt ?? 0) <= draftLasts
  return isFresh && Array.isArray(draft.items) && draft.items.length ? draft : undefined
}

/** The latest draft for this portfolio, offered when a new import starts. */
export function latestVisionDraft(portfolioId: string, user: User) {
  const owner = userScopedKey('', user)
  const drafts = storageKeys().flatMap((key) => {
    if (!key.startsWith(prefix) || !key.endsWith(owner)) return []
    const id = key.slice(prefix.length, key.length - owner.length)
    const draft = readVisionDraft(id, user)
    return draft && (!portfolioId || draft.portfolioId === portfolioId) ? [{ id, ...draft }] : []
  })
  return drafts.toSorted((one, other) => other.savedAt - one.savedAt)[0]
}

export const draftSavedAt = (recordId: string, user: User) => readVisionDraft(recordId, user)?.savedAt ?? 0

export async function readDraftPictures(recordId: string, user: User): Promise<string[]> {
  const files = await readSavedFiles(nameOf(recordId, user)).catch(() => [])
  return files.map(storeFile)
}

const deleteDraft = (name: string) => {
  removeItem(name)
  deleteSavedFiles(name).catch(warn)
}
export const deleteVisionDraft = (recordId: string, user: User) => deleteDraft(nameOf(recordId, user))

export function deleteExpiredVisionDrafts(): void {
  for (const key of storageKeys()) {
    if (!key.startsWith(prefix)) continue
    const { savedAt = 0 } = Object(readItem(key)) as Partial<VisionImportDraft>
    if (Date.now() - savedAt > draftLasts) deleteDraft(key)
  }
}
