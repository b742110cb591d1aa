/** One figure of a benchmark, and how high it may be; with `atLeast`, how low. */
export interface Line {
  name: string
  ratio: number
  target: number
  atLeast?: boolean
}

export function timeOf(step: () => unknown): Promise<number>
export function quantile(values: readonly number[], part: number): number
export function median(values: readonly number[]): number
