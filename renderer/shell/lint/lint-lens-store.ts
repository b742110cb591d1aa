import { create } from 'zustand'

/** How the prose of the open chapter is checked. */
export interface LintHostStatus {
  /** In a worker, or on the page itself whenever that has nothing else to do. */
  kind: 'worker' | 'idle'
  /** Nothing is said about a chapter as a whole. */
  chapterStatsDisabled: boolean
  /** The lists of words could not be read. */
  lexiconUnavailable: boolean
}

/** A hint that stands in the open chapter. */
export interface LintOccurrence {
  /** The same for as long as the words stay and as many like them stand before. */
  id: string
  category: string
  quote: string
}

interface LintLens {
  /** Undefined until a chapter was open. */
  status: LintHostStatus | undefined
  occurrenceChapterId: string | undefined
  /** In the order of the chapter. */
  occurrences: readonly LintOccurrence[]
  /** Asks the editor to show one; asked again, it is another object. */
  focusRequest: { id: string } | undefined
  reportHostStatus: (status: LintHostStatus) => void
  /** Without a chapter they are withdrawn. */
  publishOccurrences: (chapterId: string | undefined, occurrences: readonly LintOccurrence[]) => void
  requestOccurrenceFocus: (id: string) => void
}

/** What the editor knows of the open chapter's hints, for whoever lists them beside it. */
export const useLintLensStore = create<LintLens>()((set, get) => ({
  status: undefined,
  occurrenceChapterId: undefined,
  occurrences: [],
  focusRequest: undefined,
  reportHostStatus: (status) => set({ status }),
  publishOccurrences(chapterId, occurrences) {
    const known = get()
    const isSame = known.occurrenceChapterId === chapterId && areSame(known.occurrences, occurrences)
    if (!isSame) set({ occurrenceChapterId: chapterId, occurrences })
  },
  requestOccurrenceFocus: (id) => set({ focusRequest: { id } }),
}))

const areSame = (some: readonly LintOccurrence[], others: readonly LintOccurrence[]) =>
  some.length === others.length &&
  some.every(({ id, quote }, index) => id === others[index]!.id && quote === others[index]!.quote)
