/*
 * Asks for a preview once the input has stood unchanged for 300 ms, and keeps each answer together
 * with the input object it was made for. Inputs are compared by identity, so a caller must pass
 * the same object until something really changes.
 */
import { useEffect, useState } from 'react'
import type { ExportNovelInput, ExportPreview } from '../../../../shared/novel/index.ts'
import { quillVane, settleEditors } from '../../../shell/index.ts'

const PREVIEW_DELAY_MS = 300

interface PreviewAnswer {
  preview: ExportPreview | undefined
  hasFailed: boolean
}

const NONE: PreviewAnswer = { preview: undefined, hasFailed: false }

/** How the file would begin with exactly these settings. Asked for once, when they have stood still. */
export function useExportPreview(settings: ExportNovelInput, isEnabled: boolean): PreviewAnswer {
  const [answer, setAnswer] = useState<PreviewAnswer & { settings?: ExportNovelInput }>(NONE)
  const isAnswered = answer.settings === settings
  useEffect(() => {
    if (!isEnabled || isAnswered) return undefined
    // Clearing the timer cannot call back a request already under way. This flag drops its late
    // answer, which would otherwise replace that of newer settings.
    let isWanted = true
    const load = async () => {
      await settleEditors()
      // A failure becomes undefined and still counts as an answer, so the same settings are not
      // tried again and again.
      const preview = await quillVane.previewNovelExport(settings).catch(() => undefined)
      if (isWanted) setAnswer({ settings, preview, hasFailed: preview === undefined })
    }
    const timer = setTimeout(() => void load(), PREVIEW_DELAY_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [settings, isEnabled, isAnswered])
  return isAnswered ? answer : NONE
}
