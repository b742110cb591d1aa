import { useState, useSyncExternalStore } from 'react'
import type { Saving, ValueStore } from '../../../../editor/index.ts'
import { usePetStore } from '../../../../pet/index.ts'
import { usePetWritingProgress } from './use-pet-writing-progress.ts'
import { usePetWritingSession } from './use-pet-writing-session.ts'

/** What the editor has counted itself, and in which chapter. */
export interface CountedChapter {
  chapterId: string
  count: number
}

interface PetFollowsWritingProps {
  projectId: string
  chapterId: string
  target: number
  countsWords: boolean
  counted: ValueStore<CountedChapter | undefined>
  saving: ValueStore<Saving>
}

/** Tells the pet how the writing goes, where it is there and the author wants it to know. */
export function PetFollowsWriting(props: PetFollowsWritingProps) {
  const follows = usePetStore(({ preferences }) => preferences.enabled && preferences.writingProgress)
  return follows && <Following {...props} />
}

/** It follows each word, so it draws nothing. */
function Following({ projectId, chapterId, target, countsWords, counted, saving }: PetFollowsWritingProps) {
  const [visitId] = useState(() => crypto.randomUUID())
  const count = useSyncExternalStore(counted.subscribe, counted.getSnapshot)
  usePetWritingProgress({
    visitId,
    projectId,
    chapterId,
    current: count?.chapterId === chapterId ? count.count : undefined,
    target,
    countsWords,
    saving,
  })
  usePetWritingSession(visitId)
  return null
}
