import type { InjectionKey } from 'vue'

/** The label of the form row, which names its text field for screen readers. */
export const rowLabelKey: InjectionKey<() => string> = Symbol('rowLabel')
