import {
  computed,
  inject,
  onBeforeUnmount,
  onMounted,
  provide,
  shallowReactive,
  type InjectionKey,
} from 'vue'

type Retry = () => void
interface Outage {
  failures: Set<Retry>
  isToldAbove: () => boolean
}
const outageKey: InjectionKey<Outage | undefined> = Symbol('outage')

/**
 * One outage is told once: where several parts of a page couldn't be read, the page says so above them, with one retry
 * for all, and they fall silent. `isToldAbove` says that it does so anyway.
 */
export function groupLoadErrors(isToldAbove = () => false) {
  const failures = shallowReactive(new Set<Retry>())
  provide(outageKey, { failures, isToldAbove })
  return {
    isOutage: computed(() => failures.size > 1),
    retryAll: () => [...failures].forEach((retry) => retry()),
  }
}

/** For what lies over the page, and over what it says: its failures are told where they are. */
export const showLoadErrorsHere = () => provide(outageKey, undefined)

/** For what tells of a failure within a page: whether the page does that for it. */
export function useLoadError(retry: Retry) {
  const outage = inject(outageKey, undefined)
  onMounted(() => outage?.failures.add(retry))
  onBeforeUnmount(() => outage?.failures.delete(retry))
  return computed(() => Boolean(outage && (outage.isToldAbove() || outage.failures.size > 1)))
}
