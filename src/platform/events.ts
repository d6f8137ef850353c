import { getCurrentScope, onScopeDispose } from 'vue'
import type { ChartDraft } from '@/api/charts'

/** The named events of the app with what they carry. */
export interface AppEvents {
  'auth:expired': { wasLoggedIn: boolean }
  'auth:logout': undefined
  'auth:user-switch': undefined
  /** Between a chart's edit page and the preview on top of it. */
  'chart-preview:ready': undefined
  'chart-preview:config': ChartDraft
  'chart-preview:save': undefined
  'chart-preview:save-result': { success: boolean }
  /** New targets, by the names that lead to their group. */
  'target-setting:save': Record<string, number>
  /** A catalogue entry for the page that asked for one. */
  'vision:asset-picked': object
}

/** One that only looks on, and keeps nothing of what it hears, answers with false. */
type Listener<Name extends keyof AppEvents> = (payload: AppEvents[Name]) => unknown

const listeners = new Map<keyof AppEvents, Set<Listener<never>>>()

/** Listens until the returned function is called or the component that listens is gone. */
export function onEvent<Name extends keyof AppEvents>(name: Name, listener: Listener<Name>): () => void {
  const group = listeners.get(name) ?? new Set()
  listeners.set(name, group.add(listener))
  const stop = () => void group.delete(listener)
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

/** Calls every listener before it returns; one that throws doesn't stop the others. Tells whether anyone took it. */
export function emitEvent<Name extends keyof AppEvents>(
  name: Name,
  ...[payload]: undefined extends AppEvents[Name] ? [] : [AppEvents[Name]]
): boolean {
  let isSubmitDisabled = false
  for (const listener of [...(listeners.get(name) ?? [])]) {
    try {
      if ((listener as Listener<Name>)(payload as AppEvents[Name]) !== false) isSubmitDisabled = true
    } catch (error) {
      console.error(`[Events] "${name}" listener failed:`, error)
    }
  }
  return isSubmitDisabled
}
