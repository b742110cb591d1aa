/*
 * Runs the restores of chapters and volumes and turns their outcome into a single notice. After a
 * success come the notice, onRestored and a reread of the trash, in that order. A refusal over
 * facts becomes a warning and leaves everything open, while other errors are thrown on to
 * useAction, whose error text then takes the notice's place.
 */
import { useState } from 'react'
import type { ChapterRecoveryItem, VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import { quillVane, type StatusTone, useAction, useTranslation } from '../../shell/index.ts'
import { refusalReason, type Trash } from './use-trash.ts'

export interface ChapterRestore {
  copy: ChapterRecoveryItem
  targetProjectId: string
}

export interface Notice {
  tone: StatusTone
  text: string
  /** What is still possible. */
  textAlone?: ChapterRestore
}

/** Brings chapters and volumes back, and says how that went. */
export function useRecovery({ refresh }: Trash, onRestored: () => void) {
  const { t } = useTranslation()
  const [notice, setNotice] = useState<Notice>()

  const chapter = useAction(
    async (copy: ChapterRecoveryItem, into: { targetProjectId: string; bodyOnly: boolean }) => {
      setNotice(undefined)
      const { id, title } = copy
      try {
        const { warnings } = await quillVane.restoreChapterRecovery({ id, ...into })
        // 'body-only' goes before other warnings. If the text alone was asked for, it is no
        // surprise and the tone stays success; if the whole chapter was wanted, the same warning
        // gives a warning tone.
        const key = warnings.includes('body-only')
          ? 'trash.recoveryBodyOnlyDone'
          : warnings.length > 0
            ? 'trash.recoveryChangedPayoffs'
            : 'trash.restored'
        setNotice({
          tone: warnings.length > 0 && !into.bodyOnly ? 'warning' : 'success',
          text: t(key, { title }),
        })
      } catch (error) {
        // An attempt with bodyOnly has nothing smaller left to offer, so its errors are thrown on.
        if (into.bodyOnly || refusalReason(error) !== 'facts') throw error
        // The same attempt would be refused for ever, and the copy lives for a month.
        setNotice({
          tone: 'warning',
          text: t('trash.recoveryFactsMissing'),
          textAlone: { copy, targetProjectId: into.targetProjectId },
        })
        // Nothing came back, so the panel must not close and no reread is needed.
        return
      }
      onRestored()
      await refresh()
    },
    'trash.recoveryRestoreFailed',
  )
  const volume = useAction(async ({ id, title }: VolumeRecoveryItem) => {
    setNotice(undefined)
    try {
      const { warnings } = await quillVane.restoreVolumeRecovery({ id })
      const hasChanged = warnings.length > 0
      setNotice({
        tone: hasChanged ? 'warning' : 'success',
        text: t(hasChanged ? 'trash.recoveryChangedPayoffs' : 'trash.restored', { title }),
      })
    } catch (error) {
      if (refusalReason(error) !== 'facts') throw error
      setNotice({ tone: 'warning', text: t('trash.volumeFactsMissing') })
      return
    }
    onRestored()
    await refresh()
  }, 'trash.recoveryRestoreFailed')

  const failure = chapter.error ?? volume.error
  return {
    notice: failure === undefined ? notice : ({ tone: 'error', text: failure } as Notice),
    isBusy: chapter.isPending || volume.isPending,
    restoreChapter: (copy: ChapterRecoveryItem, into: { targetProjectId: string; bodyOnly: boolean }) => {
      // failure covers any notice, so an old error of the other action would hide how this restore
      // went.
      volume.clearError()
      void chapter.run(copy, into)
    },
    restoreVolume: (copy: VolumeRecoveryItem) => {
      chapter.clearError()
      void volume.run(copy)
    },
  }
}
