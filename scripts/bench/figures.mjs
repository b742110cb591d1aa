/** Milliseconds that a step takes; a promise is waited for. */
export async function timeOf(step) {
  const started = performance.now()
  await step()
  return performance.now() - started
}

/** The value below which a part of all lies; 1 answers the largest. */
export const quantile = (values, part) =>
  values.toSorted((one, other) => one - other)[Math.min(values.length - 1, Math.floor(values.length * part))]

export const median = (values) => quantile(values, 0.5)
