import { useState } from 'react'
import {
  type ChapterSummary,
  type OutlineNode,
  USUAL_CHAPTER_WORD_COUNT,
} from '../../../../../shared/novel/index.ts'
import { Selector, Textarea, useTranslation } from '../../../../shell/index.ts'
import { catchKeys } from '../../early-keys.ts'
import { OutlineDialog, plannedWords, TitleField, WordsField } from './outline-dialog.tsx'

export interface ChapterPlan {
  title: string
  /** Absent unless the author has chosen one; null stands for the latest volume. */
  volumeId?: string | null
  outlineSummary: string
  estimatedWordCount: number
}

interface ChapterDialogProps {
  /** The chapter to change; without it a new one is planned. */
  chapter?: ChapterSummary
  volumes: readonly Pick<OutlineNode, 'id' | 'title'>[]
  /** `typedOn` answers what the author has typed since, which belongs into a new chapter. */
  save: (plan: ChapterPlan, typedOn: () => Promise<string>) => Promise<unknown>
  onClose: () => void
}

const LATEST_VOLUME = 'none'
const WORDS = { usual: USUAL_CHAPTER_WORD_COUNT, least: 500 }

export function ChapterDialog({ chapter, volumes, save, onClose }: ChapterDialogProps) {
  const { t } = useTranslation()
  const ownVolume = volumes.find(({ id }) => id === chapter?.volumeId)?.id ?? LATEST_VOLUME
  const [title, setTitle] = useState(chapter?.title ?? '')
  const [volume, setVolume] = useState(ownVolume)
  const [words, setWords] = useState<number | null>(chapter?.estimatedWordCount || WORDS.usual)
  const [outline, setOutline] = useState(chapter?.outlineSummary ?? '')
  const submit = async (form: HTMLElement) => {
    const plan = {
      title: title.trim(),
      ...(volume !== ownVolume && { volumeId: volume === LATEST_VOLUME ? null : volume }),
      outlineSummary: outline.trim(),
      estimatedWordCount: plannedWords(words, WORDS),
    }
    const keys = chapter ? undefined : catchKeys(form, t('common.loading'))
    try {
      await save(plan, async () => (await keys?.end())?.text ?? '')
    } catch (error) {
      const text = keys?.stop()
      // Here the author finds it again.
      if (text) setOutline((before) => (before === '' ? text : `${before}\n${text}`))
      throw error
    }
  }
  return (
    <OutlineDialog
      title={t(chapter ? 'editor.chapter.editTitle' : 'editor.chapter.createTitle')}
      submitLabel={t(chapter ? 'common.save' : 'editor.chapter.createButton')}
      failureKey={chapter ? 'editor.chapter.saveFailed' : 'editor.chapter.createFailed'}
      canSubmit={title.trim() !== ''}
      hasWritten={outline.trim() !== (chapter?.outlineSummary ?? '').trim()}
      save={submit}
      onClose={onClose}
    >
      <TitleField
        label={t('editor.chapter.titleLabel')}
        placeholder={t('editor.chapter.titlePlaceholder')}
        value={title}
        onChange={setTitle}
      />
      <div className="grid grid-cols-2 gap-4">
        <Selector
          label={t('editor.chapter.volumeLabel')}
          width="100%"
          value={volume}
          options={[
            { value: LATEST_VOLUME, label: t('editor.chapter.noVolume') },
            ...volumes.map(({ id, title: label }) => ({ value: id, label })),
          ]}
          onChange={(value) => setVolume(value ?? LATEST_VOLUME)}
        />
        <WordsField least={WORDS.least} value={words} onChange={setWords} />
      </div>
      <Textarea
        label={t('editor.chapter.outlineLabel')}
        placeholder={t('editor.chapter.outlinePlaceholder')}
        width="100%"
        autoSize
        value={outline}
        onChange={setOutline}
      />
    </OutlineDialog>
  )
}
