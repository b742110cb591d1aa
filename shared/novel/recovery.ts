// What was deleted and can still come back.

export interface ChapterRecoveryItem {
  id: string
  projectId: string
  title: string
  capturedAt: number
  expiresAt: number
  /** Deleted here, or on another device. */
  reason: 'local-delete' | 'remote-delete'
  /** The copy of the chapter's volume, when that was deleted with it. */
  volumeRecoveryId: string | null
}

export interface VolumeRecoveryItem {
  id: string
  projectId: string
  title: string
  capturedAt: number
  expiresAt: number
  chapterCount: number
  /** Every chapter of the volume still has its copy. */
  canRestore: boolean
}

export interface RestoredChapter {
  chapterId: string
  /** "body-only" when only the text came back, else the ids of promises that were changed since. */
  warnings: string[]
}

export interface RestoredVolume {
  volumeId: string
  chapterIds: string[]
  warnings: string[]
}

/**
 * Why a restore was refused: the copy is `gone`; its `novel` is deleted or another one; its `volume` has to come back
 * as a whole or no longer can; or `facts` name something that is gone. After the last two the text alone can come back.
 */
export type RecoveryRefusalReason = 'gone' | 'novel' | 'volume' | 'facts'
