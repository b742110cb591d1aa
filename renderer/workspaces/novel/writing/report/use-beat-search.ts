import { useEffect, useSyncExternalStore } from 'react'
import type { BeatAnnotationOutcome } from '../../../../../shared/review/index.ts'
import { createValueStore } from '../../../../editor/index.ts'
import { quillVane } from '../../../../shell/index.ts'

interface BeatSearch {
  isPending: boolean
  /** How it has ended. */
  outcome?: BeatAnnotationOutcome
  error?: unknown
}

/** By chapter. A model takes longer than its author looks at the report. */
const searches = createValueStore<ReadonlyMap<string, BeatSearch>>(new Map())

const note = (chapterId: string, search?: BeatSearch) => {
  const next = new Map(searches.getSnapshot())
  if (search) next.set(chapterId, search)
  else next.delete(chapterId)
  searches.set(next)
}

async function searchBeats(chapterId: string): Promise<void> {
  if (searches.getSnapshot().get(chapterId)?.isPending) return
  note(chapterId, { isPending: true })
  try {
    note(chapterId, { isPending: false, outcome: await quillVane.annotateChapterBeats({ chapterId }) })
  } catch (error) {
    note(chapterId, { isPending: false, error })
  }
}

/** A model's search for the beats of a chapter, whichever report has begun it. */
export function useBeatSearch(chapterId: string): BeatSearch & { search: () => void } {
  const search = useSyncExternalStore(searches.subscribe, () => searches.getSnapshot().get(chapterId))
  useEffect(
    () => () => {
      // It was read. What comes while the report is closed waits for its author.
      if (searches.getSnapshot().get(chapterId)?.isPending === false) note(chapterId)
    },
    [chapterId],
  )
  return { isPending: false, ...search, search: () => void searchBeats(chapterId) }
}
