/*
 * Decides which of the two dialogs is open and renders it. It opens through the returned functions
 * or through a request in the app store. To change an existing chapter or volume, its data is read
 * first and the dialog opens with the result; for a new one it opens at once. After a save the
 * chapters are read again before anything else happens.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { ChapterSummary, OutlineNode } from '../../../../shared/novel/index.ts'
import { quillVane, useAction, useAppStore } from '../../../shell/index.ts'
import { keepEarlyText } from '../early-keys.ts'
import { ChapterDialog } from './dialogs/chapter-dialog.tsx'
import { VolumeDialog } from './dialogs/volume-dialog.tsx'
import type { WrittenChapters } from './use-written-chapters.ts'

type OpenDialog = { kind: 'chapter'; chapter?: ChapterSummary } | { kind: 'volume'; volume?: OutlineNode }

/** The dialogs in which chapters and volumes are made and changed, one at a time. */
export function useOutlineDialogs(
  projectId: string,
  { arrangement, refresh }: WrittenChapters,
  shownChapterId: string | undefined,
  selectChapter: (chapterId: string) => void,
): {
  dialog: ReactNode
  /** Why a dialog did not open. */
  error: string | undefined
  newVolumeId: string | undefined
  openChapter: (chapterId?: string) => void
  openVolume: (volumeId?: string) => void
} {
  const volumes = arrangement.volumes.map(({ volume }) => volume)
  // Undefined when no chapter is shown or when the shown one stands in no volume.
  const shownVolume = arrangement.volumes.find(({ chapters }) =>
    chapters.some(({ id }) => id === shownChapterId),
  )
  const [chosen, setOpen] = useState<OpenDialog>()
  const [newVolumeId, setNewVolumeId] = useState<string>()
  // The command palette asks from anywhere, also before this page is there.
  const request = useAppStore(({ writingCreateRequest }) => writingCreateRequest)
  // A dialog opened here goes before a request from the store, and a request for another project
  // is ignored.
  const open: OpenDialog | undefined =
    chosen ?? (request?.projectId === projectId ? { kind: request.kind } : undefined)
  // Both sources must be cleared. With only the state cleared, a waiting request would open its
  // dialog again at once.
  const close = () => {
    setOpen(undefined)
    useAppStore.getState().consumeWritingCreateRequest(projectId)
  }
  // Leaving the page or changing the project drops the request, so that it does not open a dialog
  // on a later visit.
  useEffect(
    () => () => {
      useAppStore.getState().consumeWritingCreateRequest(projectId)
    },
    [projectId],
  )

  // One that is gone leaves the tree by itself.
  const opening = useAction(async (read: () => Promise<OpenDialog | undefined>) => {
    const found = await read()
    if (found) setOpen(found)
  }, 'editor.loadFailed')
  const readChapter = async (id: string): Promise<OpenDialog | undefined> => {
    const chapter = await quillVane.getChapterSummary({ id })
    return chapter ? { kind: 'chapter', chapter } : undefined
  }
  const readVolume = async (volumeId: string): Promise<OpenDialog | undefined> => {
    const volume = (await quillVane.listOutlineNodes(projectId)).find(({ id }) => id === volumeId)
    return volume && { kind: 'volume', volume }
  }

  const renderDialog = () => {
    if (open?.kind === 'chapter') {
      const { chapter } = open
      return (
        <ChapterDialog
          projectId={projectId}
          chapter={chapter}
          volumes={volumes}
          shownVolumeId={shownVolume?.volume.id}
          onSaved={async (saved, typedOn) => {
            await refresh()
            // A change to a chapter that is not on the paper stops here, as going on would take
            // the author away from the one that is.
            if (chapter && saved.id !== shownChapterId) return
            // What was typed on after saving is stored under the new id before the chapter is
            // selected, so that it is there when the chapter opens.
            if (!chapter) keepEarlyText(saved.id, await typedOn())
            // An open dialog would keep the caret out of the chapter.
            flushSync(close)
            selectChapter(saved.id)
          }}
          onClose={close}
        />
      )
    }
    if (open?.kind === 'volume') {
      const { volume } = open
      return (
        <VolumeDialog
          projectId={projectId}
          volume={volume}
          onSaved={async (saved) => {
            await refresh()
            // Set for a new volume alone; a changed one leaves the earlier id as it was.
            if (!volume) setNewVolumeId(saved.id)
          }}
          onClose={close}
        />
      )
    }
    return null
  }
  return {
    dialog: renderDialog(),
    newVolumeId,
    error: opening.error,
    openChapter: (chapterId) =>
      chapterId === undefined ? setOpen({ kind: 'chapter' }) : void opening.run(() => readChapter(chapterId)),
    openVolume: (volumeId) =>
      volumeId === undefined ? setOpen({ kind: 'volume' }) : void opening.run(() => readVolume(volumeId)),
  }
}
