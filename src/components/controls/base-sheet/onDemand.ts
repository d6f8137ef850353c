import { defineComponent, h, nextTick, shallowRef, type Component } from 'vue'

type Calls = Record<string, ((...given: unknown[]) => unknown) | undefined>

/**
 * A sheet that is made when it is first called: a page with ten of them comes as soon as one without any. It is used
 * like the sheet itself; `calls` names what of it the page calls.
 */
export function onDemand<Sheet extends Component>(sheet: Sheet, ...calls: string[]): Sheet {
  const stand = defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots, expose }) {
      const isWanted = shallowRef(false)
      const made = shallowRef<Calls>()
      async function make(call: string, given: unknown[]) {
        isWanted.value = true
        if (!made.value) await nextTick()
        return made.value?.[call]?.(...given)
      }
      expose(Object.fromEntries(calls.map((call) => [call, (...given: unknown[]) => make(call, given)])))
      return () => (isWanted.value ? h(sheet, { ...attrs, ref: made }, slots) : undefined)
    },
  })
  return stand as unknown as Sheet
}
