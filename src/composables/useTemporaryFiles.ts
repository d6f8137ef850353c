import { onScopeDispose, watch } from 'vue'
import { deleteFile } from '@/platform/files'

/**
 * Frees the memory of files, e.g. chosen pictures, when they leave the list or the page closes. `settled` resolves
 * when no request that outlives the page needs them.
 */
export function useTemporaryFiles(
  files: () => readonly { path: string }[],
  settled: () => Promise<unknown> = async () => undefined,
): void {
  const paths = () => files().map(({ path }) => path)
  watch(paths, (now, before) => before.filter((path) => !now.includes(path)).forEach(deleteFile))
  onScopeDispose(() => void settled().finally(() => paths().forEach(deleteFile)))
}
