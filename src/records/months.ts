/** The same day some months later or earlier, or the last one of a month that is too short for it. */
export function shiftMonths(date: string, months: number, day = Number(date.slice(8, 10))): string {
  const month = Number(date.slice(5, 7)) + months
  const lastOfMonth = new Date(Date.UTC(Number(date.slice(0, 4)), month, 0))
  const shown = Math.min(day, lastOfMonth.getUTCDate())
  return `${lastOfMonth.toISOString().slice(0, 8)}${String(shown).padStart(2, '0')}`
}
