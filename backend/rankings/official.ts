import type { OfficialPairMessage } from '../../proto/index.ts'

/** The reports on books that come with the program, each with the template made of it; a book's newest one first. */
export const officialPairs: readonly OfficialPairMessage[] = []
