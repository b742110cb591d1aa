/** What a day is credited with: on a day of cuts nothing, never less. */
export const displayNetWordCount = (net: number): number => Math.max(0, net)
