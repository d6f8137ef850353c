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
interface ErrorGroup {
  failures: Set<Retry>
  isShownByPage: () => boolean
}
const errorGroupKey: InjectionKey<ErrorGroup | undefined> = Symbol('load errors')

/**
 * Groups the load errors of a page's components: if several fail, they hide their own messages, and the page shows
 * one error with one retry button. `isShownByPage` tells whether the page shows an error anyway.
 */
export function groupLoadErrors(isShownByPage = () => false) {
  const failures = shallowReactive(new Set<Retry>())
  provide(errorGroupKey, { failures, isShownByPage })
  return {
    hasSeveral: computed(() => failures.size > 1),
    retryAll: () => [...failures].forEach((retry) => retry()),
  }
}

/** For sheets, which cover the page's error message: their components show their own errors. */
export const showLoadErrorsSeparately = () => provide(errorGroupKey, undefined)

/** For components that show a load error: whether the page shows it instead. */
export function useLoadError(retry: Retry) {
  const group = inject(errorGroupKey, undefined)
  onMounted(() => group?.failures.add(retry))
  onBeforeUnmount(() => group?.failures.delete(retry))
  return computed(() => Boolean(group && (group.isShownByPage() || group.failures.size > 1)))
}
