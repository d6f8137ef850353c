let open = 0
let highest = 0

/** The newest sheet lies on top, whichever was drawn first. Gives its place, and what to call when it closes. */
export function takeSheetPlace(): { level: number; leave: () => void } {
  highest = open === 0 ? 1 : highest + 1
  open++
  return { level: highest, leave: () => void open-- }
}
