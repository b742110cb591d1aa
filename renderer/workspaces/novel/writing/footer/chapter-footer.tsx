/*
 * Draws the line under a chapter: its length, the time it takes to read, how its saving stands and
 * where the caret is. The two numbers come from stores that the component subscribes to itself, so
 * a new count redraws the footer without its parent passing anything down. `describeSave` turns
 * the durability into a tone and a text, and `SaveState` chooses by that tone how the text is
 * shown.
 */
import { Check } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import type { ProjectLanguage } from '../../../../../shared/novel/index.ts'
import type { ChapterDurability, NumberStore } from '../../../../editor/index.ts'
import { Icon, Spinner } from '../../../../kit/index.ts'
import {
  manuscriptCountsWords,
  StatusMessage,
  type StatusTone,
  useTranslation,
} from '../../../../shell/index.ts'
import { describeSave } from './describe-save.ts'
import { useDraftedToday } from './use-drafted-today.ts'

interface ChapterFooterProps {
  projectId: string
  language: ProjectLanguage
  wordCount: NumberStore
  /**
   * A store like `wordCount`, so that a moving caret need not go through the parent's props.
   */
  caretWordIndex: NumberStore
  durability: ChapterDurability
}

/**
 * The count is divided by this and rounded up: 660 words take 3 minutes, 661 take 4. An empty
 * chapter would give 0 and is shown as 1.
 */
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
  // The manuscript's language decides whether the captions speak of words; `lang`, the language of
  // the interface, decides how the figures are written.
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
  // This comes before the plain line because only the error uses `StatusMessage`.
  if (tone === 'error') return <StatusMessage tone="error">{children}</StatusMessage>
  // Of the tones that get here, only `working` and `success` have a sign; the others show their
  // text alone.
  return (
    <span className="flex items-center gap-1.5">
      {tone === 'working' && <Spinner size="sm" shade="subtle" />}
      {tone === 'success' && <Icon icon={Check} size="sm" />}
      {children}
    </span>
  )
}
