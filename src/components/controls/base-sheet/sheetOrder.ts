let open = 0
let highest = 0

/** Places a newly opened sheet above all open ones. Returns its level and a function to call when it closes. */
export function openSheetLevel(): { level: number; leave: () => void } {
  highest = open === 0 ? 1 : highest + 1
  open++
  return { level: highest, leave: () => void open-- }
}
