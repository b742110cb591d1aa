// What chapters and cloud sync say to each other. Sync comes after the novels and may not be running, so each
// side speaks into a slot that the other may have filled. Whoever fills one gets back what empties it.

let pushSignal: (() => void) | undefined

export function setChapterYjsPushSignal(signal: () => void): () => void {
  pushSignal = signal
  return () => {
    if (pushSignal === signal) pushSignal = undefined
  }
}

/** A chapter has updates that the cloud does not know. */
export function signalChapterYjsPush(): void {
  pushSignal?.()
}

interface ChapterTombstone {
  chapterId: string
  projectId: string
  /** It is back, and whatever memory holds of it is from before. */
  isRevived?: boolean
}
type TombstoneHandler = (tombstone: ChapterTombstone) => void

let tombstoneHandler: TombstoneHandler | undefined

export function setChapterTombstoneHandler(handler: TombstoneHandler): () => void {
  tombstoneHandler = handler
  return () => {
    if (tombstoneHandler === handler) tombstoneHandler = undefined
  }
}

/** A chapter has been deleted, here or on another device. Called inside the write that deletes it. */
export function signalChapterTombstone(tombstone: ChapterTombstone): void {
  tombstoneHandler?.(tombstone)
}
