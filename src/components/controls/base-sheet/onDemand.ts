import { defineComponent, h, nextTick, shallowRef, type Component, type ComponentPublicInstance } from 'vue'

type Calls = Record<string, ((...given: unknown[]) => unknown) | undefined>

/** The names of the methods that a sheet exposes. */
type Exposed<Sheet> = Sheet extends new () => { $props: infer Props }
  ? Exclude<keyof InstanceType<Sheet>, keyof Props | keyof ComponentPublicInstance>
  : never

/**
 * Wraps a sheet so that it is only created when one of its methods is first called: this keeps pages with many sheets
 * fast. Use it like the sheet itself; `calls` names all methods that it exposes.
 */
export function onDemand<Sheet extends Component>(sheet: Sheet, calls: Record<Exposed<Sheet>, true>): Sheet {
  const placeholder = defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots, expose }) {
      const isWanted = shallowRef(false)
      const component = shallowRef<Calls>()
      async function callWhenMounted(call: string, args: unknown[]) {
        isWanted.value = true
        if (!component.value) await nextTick()
        return component.value?.[call]?.(...args)
      }
      expose(
        Object.fromEntries(
          Object.keys(calls).map((call) => [call, (...args: unknown[]) => callWhenMounted(call, args)]),
        ),
      )
      return () => (isWanted.value ? h(sheet, { ...attrs, ref: component }, slots) : undefined)
    },
  })
  return placeholder as unknown as Sheet
}
