import { useEffect, useState } from 'react'
import type { StorageTrouble } from '../../../shared/requests/index.ts'
import type { ChapterSyncStatus } from '../../../shared/sync/chapter-sync-status.ts'
import { flushEditorsForUpdate, quillVane } from '../../shell/index.ts'
import type { ChapterSaveStatus } from '../connection/outbox.ts'
import { type SaveState, saveStateOf } from './save-state.ts'
import { createValueStore, type ValueStore } from './value-store.ts'

export interface ChapterDurability {
  /** Each key changes it, so only what shows it is drawn anew. */
  saving: ValueStore<Saving>
  /** For `ChapterEditor`. */
  handleSaveStatus: (status: ChapterSaveStatus, trouble?: StorageTrouble) => void
  handleLocalSave: (journaledAt: number) => void
  /** Saves whatever any editor of this window holds, and says whether all of it is durable. */
  handleSaveDraftManually: () => Promise<boolean>
}

/** How far a chapter is on its way to the disk and to the cloud. */
export interface Saving {
  saveState: SaveState
  /** The disk takes nothing; the text stays in this window until it does. */
  recoveryRequired: boolean
  /** What keeps the text from being saved, where that is known. */
  storageTrouble?: StorageTrouble
  /** The later of what this window saved and what the main process knows, in milliseconds since the epoch. */
  lastLocalSaveAt: number | null
  syncStatus: ChapterSyncStatus | null
}

const NOTHING_WRITTEN: Saving = {
  saveState: 'idle',
  recoveryRequired: false,
  lastLocalSaveAt: null,
  syncStatus: null,
}

/** Follows the saving of the shown chapter. Everything starts anew with another one. */
export function useChapterDurability(chapterId: string | undefined): ChapterDurability {
  const [{ durability, followed }, setFollowed] = useState(() => follow(chapterId))
  if (followed !== chapterId) setFollowed(follow(chapterId))
  const { saving, handleLocalSave } = durability
  useEffect(() => {
    if (chapterId === undefined) return undefined
    let isCurrent = true
    const show = (syncStatus: ChapterSyncStatus) => {
      if (!isCurrent || syncStatus.chapterId !== chapterId) return
      if (syncStatus.lastLocalSaveAt !== null) handleLocalSave(syncStatus.lastLocalSaveAt)
      // Last: it knows already whether the cloud has that save.
      saving.set({ ...saving.getSnapshot(), syncStatus })
    }
    const stop = quillVane.onChapterYjsSyncStatus(show)
    // Without an answer the footer says that it does not know.
    quillVane.getChapterSyncStatus({ chapterId }).then(show, () => {})
    return () => {
      isCurrent = false
      stop()
    }
  }, [chapterId, saving, handleLocalSave])
  return durability
}

const follow = (chapterId: string | undefined) => ({ followed: chapterId, durability: createDurability() })

function createDurability(): ChapterDurability {
  const saving = createValueStore(NOTHING_WRITTEN)
  const change = (part: Partial<Saving>) => saving.set({ ...saving.getSnapshot(), ...part })
  return {
    saving,
    handleSaveStatus: (status, storageTrouble) => {
      const { recoveryRequired } = saving.getSnapshot()
      change({
        storageTrouble,
        saveState: saveStateOf(status),
        recoveryRequired:
          status === 'recovery_required' || (recoveryRequired && status !== 'saving' && status !== 'saved'),
      })
    },
    handleLocalSave: (savedAt) => {
      const { lastLocalSaveAt, syncStatus } = saving.getSnapshot()
      change({
        lastLocalSaveAt: Math.max(savedAt, lastLocalSaveAt ?? 0),
        // The cloud's next answer comes only when it has been spoken to; until then it lacks these words.
        syncStatus: syncStatus && {
          ...syncStatus,
          pendingPushCount: Math.max(1, syncStatus.pendingPushCount),
        },
      })
    },
    handleSaveDraftManually: () =>
      flushEditorsForUpdate().then(
        () => {
          if (saving.getSnapshot().saveState === 'error')
            change({ saveState: 'saved', recoveryRequired: false })
          return true
        },
        () => {
          // Perhaps what could not be saved belongs to a chapter that the author has left.
          change({ saveState: 'error' })
          return false
        },
      ),
  }
}
