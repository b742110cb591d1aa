// Days are counted in the author's own time zone and named by keys such as 2031-04-09, which sort as text.

/** The key of the local calendar day in which a moment falls. */
export function localDateKey(time: number): string {
  const date = new Date(time)
  return keyOf(date.getFullYear(), date.getMonth(), date.getDate())
}

/** The key so many days later. Days are counted on the calendar, so a change of the clock loses none. */
export function shiftDateKey(key: string, days: number): string {
  const [year = 0, month = 0, day = 0] = key.split('-').map(Number)
  const shifted = new Date(Date.UTC(year, month - 1, day + days))
  return keyOf(shifted.getUTCFullYear(), shifted.getUTCMonth(), shifted.getUTCDate())
}

/** The first and the last day of a month such as 2031-04. */
export function monthRange(monthKey: string): { firstDate: string; lastDate: string } {
  const [, year, month] = /^(\d{4})-(0[1-9]|1[0-2])$/.exec(monthKey) ?? []
  if (!year || !month) throw new Error(`Invalid month key: ${monthKey}`)
  const last = new Date(Date.UTC(Number(year), Number(month), 0))
  return {
    firstDate: `${monthKey}-01`,
    lastDate: keyOf(last.getUTCFullYear(), last.getUTCMonth(), last.getUTCDate()),
  }
}

/** 0 for Sunday. */
export function weekdayOf(key: string): number {
  return new Date(`${key}T00:00:00Z`).getUTCDay()
}

function keyOf(year: number, monthIndex: number, day: number): string {
  const padded = (value: number, length: number) => String(value).padStart(length, '0')
  return `${padded(year, 4)}-${padded(monthIndex + 1, 2)}-${padded(day, 2)}`
}
