import { useCallback, useEffect, useState } from 'react'
import type { StorageTrouble } from '../../../shared/requests/index.ts'
import type { ChapterSyncStatus } from '../../../shared/sync/chapter-sync-status.ts'
import { flushEditorsForUpdate, quillVane } from '../../shell/index.ts'
import type { ChapterSaveStatus } from '../connection/outbox.ts'
import { type SaveState, saveStateOf } from './save-state.ts'

export interface ChapterDurability {
  saveState: SaveState
  /** The disk takes nothing; the text stays in this window until it does. */
  recoveryRequired: boolean
  /** What keeps the text from being saved, where that is known. */
  storageTrouble?: StorageTrouble
  /** The later of what this window saved and what the main process knows, in milliseconds since the epoch. */
  lastLocalSaveAt: number | null
  syncStatus: ChapterSyncStatus | null
  /** For `ChapterEditor`. */
  handleSaveStatus: (status: ChapterSaveStatus, trouble?: StorageTrouble) => void
  handleLocalSave: (journaledAt: number) => void
  /** Saves whatever any editor of this window holds, and says whether all of it is durable. */
  handleSaveDraftManually: () => Promise<boolean>
}

interface Durability {
  chapterId: string | undefined
  saveState: SaveState
  recoveryRequired: boolean
  storageTrouble?: StorageTrouble
  lastLocalSaveAt: number | null
  syncStatus: ChapterSyncStatus | null
}

const SAVED = { saveState: 'saved', recoveryRequired: false } as const

const startOf = (chapterId: string | undefined): Durability => ({
  chapterId,
  saveState: 'idle',
  recoveryRequired: false,
  lastLocalSaveAt: null,
  syncStatus: null,
})

/** How far the shown chapter is on its way to the disk and to the cloud. Everything starts anew with a chapter. */
export function useChapterDurability(chapterId: string | undefined): ChapterDurability {
  const [stored, setStored] = useState(() => startOf(chapterId))
  const current = stored.chapterId === chapterId ? stored : startOf(chapterId)
  const change = useCallback(
    (part: (before: Durability) => Partial<Durability>) =>
      setStored((before) => {
        const start = before.chapterId === chapterId ? before : startOf(chapterId)
        return { ...start, ...part(start) }
      }),
    [chapterId],
  )
  const noteSave = useCallback(
    (savedAt: number | null) =>
      change(({ lastLocalSaveAt }) => ({
        lastLocalSaveAt: savedAt === null ? lastLocalSaveAt : Math.max(savedAt, lastLocalSaveAt ?? 0),
      })),
    [change],
  )

  useEffect(() => {
    if (chapterId === undefined) return undefined
    let isCurrent = true
    const show = (syncStatus: ChapterSyncStatus) => {
      if (!isCurrent || syncStatus.chapterId !== chapterId) return
      change(() => ({ syncStatus }))
      noteSave(syncStatus.lastLocalSaveAt)
    }
    const stop = quillVane.onChapterYjsSyncStatus(show)
    // Without an answer the footer says that it does not know.
    quillVane.getChapterSyncStatus({ chapterId }).then(show, () => {})
    return () => {
      isCurrent = false
      stop()
    }
  }, [chapterId, change, noteSave])

  return {
    ...current,
    handleSaveStatus: useCallback(
      (status, storageTrouble) =>
        change(({ recoveryRequired }) => ({
          storageTrouble,
          saveState: saveStateOf(status),
          recoveryRequired:
            status === 'recovery_required' || (recoveryRequired && status !== 'saving' && status !== 'saved'),
        })),
      [change],
    ),
    handleLocalSave: noteSave,
    handleSaveDraftManually: useCallback(
      () =>
        flushEditorsForUpdate().then(
          () => {
            change(({ saveState }) => (saveState === 'error' ? SAVED : {}))
            return true
          },
          () => {
            // Perhaps what could not be saved belongs to a chapter that the author has left.
            change(() => ({ saveState: 'error' }))
            return false
          },
        ),
      [change],
    ),
  }
}
