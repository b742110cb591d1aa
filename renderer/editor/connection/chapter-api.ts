import type { StorageTrouble } from '../../../shared/requests/index.ts'
import type { quillVane } from '../../shell/index.ts'

/** What a chapter's way to the disk needs of the main process. */
export type ChapterApi = Pick<
  typeof quillVane,
  | 'connectChapterYjs'
  | 'stageChapterYjsUpdate'
  | 'commitChapterYjsUpdate'
  | 'disconnectChapterYjs'
  | 'onChapterYjsDocEvent'
  | 'onChapterYjsDocClosed'
  | 'getChapter'
>

/** The main process no longer knows the connection; a new one helps. */
export const isConnectionStale = (error: unknown) => codeOf(error) === 'CHAPTER_CONNECTION_STALE'

/** The disk takes nothing; trying again at once would not help. */
export const isRecoveryRequired = (error: unknown) => codeOf(error) === 'CHAPTER_RECOVERY_REQUIRED'

/** What keeps the disk from taking a text, as far as it is known. */
export function storageTroubleOf(error: unknown): StorageTrouble | undefined {
  const details = error instanceof Error && 'details' in error ? error.details : undefined
  return (details as { storage?: StorageTrouble } | undefined)?.storage
}

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? error.code : undefined)
