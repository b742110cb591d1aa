import { digestOf } from '../../runtime/index.ts'

/** The same input in the same run is the same change, however often a model sends it. */
export const mutationIdentity = (input: unknown, runId: string | null): string =>
  `auto-${digestOf([runId, input])}`
