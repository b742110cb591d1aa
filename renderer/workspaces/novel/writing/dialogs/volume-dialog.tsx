import { useState } from 'react'
import type { OutlineNode } from '../../../../../shared/novel/index.ts'
import { Textarea, useTranslation } from '../../../../shell/index.ts'
import { OutlineDialog, plannedWords, TitleField, WordsField } from './outline-dialog.tsx'

interface VolumePlan {
  title: string
  summary: string
  estimatedWordCount: number
}

interface VolumeDialogProps {
  /** The volume to change; without it a new one is planned. */
  volume?: OutlineNode
  save: (plan: VolumePlan) => Promise<unknown>
  onClose: () => void
}

const WORDS = { usual: 200_000, least: 10_000 }

export function VolumeDialog({ volume, save, onClose }: VolumeDialogProps) {
  const { t } = useTranslation()
  const [title, setTitle] = useState(volume?.title ?? '')
  const [words, setWords] = useState<number | null>(volume?.estimatedWordCount || WORDS.usual)
  const [summary, setSummary] = useState(volume?.summary ?? '')
  return (
    <OutlineDialog
      title={t(volume ? 'editor.volume.editTitle' : 'editor.volume.createTitle')}
      submitLabel={t(volume ? 'common.save' : 'editor.chapter.createButton')}
      failureKey={volume ? 'editor.chapter.saveFailed' : 'editor.volume.createFailed'}
      canSubmit={title.trim() !== ''}
      hasWritten={summary.trim() !== (volume?.summary ?? '').trim()}
      save={() =>
        save({
          title: title.trim(),
          summary: summary.trim(),
          estimatedWordCount: plannedWords(words, WORDS),
        })
      }
      onClose={onClose}
    >
      <TitleField
        label={t('editor.volume.titleLabel')}
        placeholder={t('editor.volume.titlePlaceholder')}
        value={title}
        onChange={setTitle}
      />
      <WordsField least={WORDS.least} value={words} onChange={setWords} />
      <Textarea
        label={t('editor.volume.summaryLabel')}
        placeholder={t('editor.volume.summaryPlaceholder')}
        width="100%"
        autoSize
        value={summary}
        onChange={setSummary}
      />
    </OutlineDialog>
  )
}
