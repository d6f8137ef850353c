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
 * Groups the load errors of a page's components: if several fail, they hide their own messages, and the page shows
 * one error with one retry button. `isToldAbove`: the page shows an error anyway.
 */
export function groupLoadErrors(isToldAbove = () => false) {
  const failures = shallowReactive(new Set<Retry>())
  provide(outageKey, { failures, isToldAbove })
  return {
    isOutage: computed(() => failures.size > 1),
    retryAll: () => [...failures].forEach((retry) => retry()),
  }
}

/** For sheets, which cover the page's error message: their components show their own errors. */
export const showLoadErrorsHere = () => provide(outageKey, undefined)

/** For components that show a load error: whether the page shows it instead. */
export function useLoadError(retry: Retry) {
  const outage = inject(outageKey, undefined)
  onMounted(() => outage?.failures.add(retry))
  onBeforeUnmount(() => outage?.failures.delete(retry))
  return computed(() => Boolean(outage && (outage.isToldAbove() || outage.failures.size > 1)))
}
