import { Check } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import type { ProjectLanguage } from '../../../../../shared/novel/index.ts'
import type { ChapterDurability, NumberStore } from '../../../../editor/index.ts'
import { Icon, Spinner } from '../../../../kit/index.ts'
import {
  type Language,
  manuscriptCountsWords,
  StatusMessage,
  type StatusTone,
  type Translate,
  useTranslation,
} from '../../../../shell/index.ts'
import { useDraftedToday } from './use-drafted-today.ts'

interface ChapterFooterProps {
  projectId: string
  language: ProjectLanguage
  wordCount: NumberStore
  caretWordIndex: NumberStore
  durability: ChapterDurability
}

const WORDS_A_MINUTE = 220

/** How long the chapter is, and whether what was typed is safe. */
export function ChapterFooter({
  projectId,
  language,
  wordCount,
  caretWordIndex,
  durability,
}: ChapterFooterProps) {
  const { t, lang } = useTranslation()
  const count = useSyncExternalStore(wordCount.subscribe, wordCount.getSnapshot)
  const caret = useSyncExternalStore(caretWordIndex.subscribe, caretWordIndex.getSnapshot)
  const today = useDraftedToday(projectId, durability.lastLocalSaveAt)
  const inWords = manuscriptCountsWords(language)
  const save = describeSave(durability, t, lang)
  return (
    <footer className="flex h-14 items-center justify-between gap-4 border-t border-(--color-border) bg-(--color-background-surface) px-(--prose-margin) text-(length:--text-supporting-size) whitespace-nowrap text-(--color-text-secondary) tabular-nums">
      <div className="flex gap-4">
        <span>
          {t(inWords ? 'editor.footer.currentWordsWords' : 'editor.footer.currentWords', {
            count: count.toLocaleString(lang),
          })}
        </span>
        <span className="hidden @min-[760px]/paper:inline">
          {t('editor.footer.estimatedReading', { count: Math.ceil(count / WORDS_A_MINUTE) || 1 })}
        </span>
        {today !== undefined && (
          <span>
            {t(inWords ? 'editor.footer.todayDraftedWords' : 'editor.footer.todayDrafted', {
              count: today.toLocaleString(lang),
            })}
          </span>
        )}
      </div>
      <div className="flex min-w-0 items-center gap-4">
        <SaveState tone={save.tone}>{save.text}</SaveState>
        <span className="hidden @min-[760px]/paper:inline">
          {t('editor.footer.cursorPosition', { count: caret.toLocaleString(lang) })}
        </span>
      </div>
    </footer>
  )
}

/** Quiet while all is well; a failure stands out and is read aloud. */
function SaveState({ tone, children }: { tone: StatusTone; children: string }) {
  if (tone === 'error') return <StatusMessage tone="error">{children}</StatusMessage>
  return (
    <span className="flex items-center gap-1.5">
      {tone === 'working' && <Spinner size="sm" shade="subtle" />}
      {tone === 'success' && <Icon icon={Check} size="sm" />}
      {children}
    </span>
  )
}

/** "Saved" means that the disk has it. */
export function describeSave(
  { saveState, recoveryRequired, lastLocalSaveAt }: ChapterDurability,
  t: Translate,
  lang: Language,
): { tone: StatusTone; text: string } {
  if (saveState === 'saving') return { tone: 'working', text: t('editor.footer.saving') }
  if (saveState === 'error') {
    const error = recoveryRequired ? t('editor.footer.recoveryRequired') : ''
    return { tone: 'error', text: t('editor.footer.saveFailed', { error }).trim() }
  }
  if (saveState === 'dirty' || lastLocalSaveAt === null) {
    return { tone: 'neutral', text: t('editor.footer.localNotSaved') }
  }
  const time = new Date(lastLocalSaveAt).toLocaleTimeString(lang, {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
  return { tone: 'success', text: t('editor.footer.localSavedAt', { time }) }
}
