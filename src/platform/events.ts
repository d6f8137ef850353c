import { getCurrentScope, onScopeDispose } from 'vue'
import type { ChartDraft } from '@/api/charts'

export interface AppEvents {
  'auth:expired': { wasLoggedIn: boolean }
  'auth:logout': undefined
  'auth:user-switch': undefined
  /** These four events are sent between a chart's editor and its preview page. */
  'chart-preview:ready': undefined
  'chart-preview:config': ChartDraft
  'chart-preview:save': undefined
  'chart-preview:save-result': { success: boolean }
  /** New targets, by the path of their category. */
  'target-setting:save': Record<string, number>
  /** The asset that the user chose in the catalogue, for the page that asked for it. */
  'vision:asset-picked': object
}

/** Returns false if it doesn't handle the event, e.g. a listener that only logs. */
type Listener<Name extends keyof AppEvents> = (payload: AppEvents[Name]) => unknown

const listeners = new Map<keyof AppEvents, Set<Listener<never>>>()

/** Adds a listener. It is removed with its component, or by calling the returned function. */
export function onEvent<Name extends keyof AppEvents>(name: Name, listener: Listener<Name>): () => void {
  const group = listeners.get(name) ?? new Set()
  listeners.set(name, group.add(listener))
  const stop = () => void group.delete(listener)
  if (getCurrentScope()) onScopeDispose(stop)
  return stop
}

/**
 * Calls all listeners synchronously; an error in one doesn't stop the others. Returns whether one has handled the
 * event.
 */
export function emitEvent<Name extends keyof AppEvents>(
  name: Name,
  ...[payload]: undefined extends AppEvents[Name] ? [] : [AppEvents[Name]]
): boolean {
  let isHandled = false
  for (const listener of [...(listeners.get(name) ?? [])]) {
    try {
      if ((listener as Listener<Name>)(payload as AppEvents[Name]) !== false) isHandled = true
    } catch (error) {
      console.error(`[Events] "${name}" listener failed:`, error)
    }
  }
  return isHandled
}
