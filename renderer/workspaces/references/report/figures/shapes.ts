// Thousands of chapters make a figure slow as soon as each of them is an element of its own: one path draws them all.

const round = (value: number): number => Math.round(value * 100) / 100

/** Bars that stand on a line, rounded at their tops. */
export function barsPath(values: readonly number[], width: number, height: number): string {
  const step = width / values.length
  const bar = Math.min(10, Math.max(1.5, step - 2))
  const max = Math.max(1, ...values)
  return values
    .map((value, index) => {
      if (value === 0) return ''
      const tall = Math.max(1.5, ((height - 2) * value) / max)
      const r = Math.min(2, bar / 2, tall)
      const x = round((index + 0.5) * step - bar / 2)
      return `M${x} ${height}v${round(r - tall)}q0 ${-r} ${r} ${-r}h${round(bar - 2 * r)}q${r} 0 ${r} ${r}v${round(tall - r)}z`
    })
    .join('')
}

export const LEVELS = [1, 2, 3, 4, 5] as const

/** One path for each shade, from the faintest. Where chapters share a pixel, it shows the strongest. */
export function heatPaths(values: readonly number[], width: number, height: number): string[] {
  const max = Math.max(1, ...values)
  const columns = Math.max(1, Math.min(values.length, Math.floor(width)))
  const step = width / columns
  const cell = Math.max(1, step - 2)
  const r = Math.min(2, cell / 2)
  const paths = LEVELS.map(() => '')
  const strongest = new Float64Array(columns)
  for (const [index, value] of values.entries()) {
    const column = Math.floor((index * columns) / values.length)
    if (value > strongest[column]!) strongest[column] = value
  }
  for (const [column, value] of strongest.entries()) {
    if (value === 0) continue
    const level = Math.min(5, 1 + Math.floor((4 * value) / max))
    const x = round(column * step + (step > 2 ? 1 : 0))
    paths[level - 1] +=
      r < 1
        ? `M${x} 0h${round(cell)}v${height}h${-round(cell)}z`
        : `M${round(x + r)} 0h${round(cell - 2 * r)}q${r} 0 ${r} ${r}v${height - 2 * r}q0 ${r} ${-r} ${r}h${round(2 * r - cell)}q${-r} 0 ${-r} ${-r}v${2 * r - height}q0 ${-r} ${r} ${-r}z`
  }
  return paths
}
