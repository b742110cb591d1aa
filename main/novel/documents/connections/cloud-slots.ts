// What chapters and cloud sync say to each other. Sync comes after the novels and may not be running, so each
// side speaks into a slot that the other may have filled.

let pushSignal: (() => void) | null = null

export function setChapterYjsPushSignal(signal: (() => void) | null): void {
  pushSignal = signal
}

/** A chapter has updates that the cloud does not know. */
export function signalChapterYjsPush(): void {
  pushSignal?.()
}

export interface ChapterTombstone {
  chapterId: string
  projectId: string
}
type TombstoneHandler = (tombstone: ChapterTombstone) => void

let tombstoneHandler: TombstoneHandler | null = null

export function setChapterTombstoneHandler(handler: TombstoneHandler | null): void {
  tombstoneHandler = handler
}

/** A chapter has been deleted, here or on another device. Called inside the write that deletes it. */
export function signalChapterTombstone(tombstone: ChapterTombstone): void {
  tombstoneHandler?.(tombstone)
}
