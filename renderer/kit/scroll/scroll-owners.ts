import type { AxisState } from './axis.ts'

/** The viewports of all mounted scroll areas, so that one area recognises another inside it. */
export const scrollOwners = new Map<Element, Readonly<{ inline: AxisState; block: AxisState }>>()
