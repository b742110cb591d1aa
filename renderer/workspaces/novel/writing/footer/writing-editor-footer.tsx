/*
 * Draws the line under the open chapter, with its length on one side and its saving, on the disk
 * and in the cloud, on the other. Three stores feed it, and each new snapshot draws it again. The
 * local state is judged first: an error or a warning there takes the whole footer. Otherwise the
 * tone of the cloud decides which half may keep its width when room is short, and `CloudLine`
 * shows that tone as a sign and a colour.
 */
import { Check, CircleAlert, Cloud, CloudCheck, CloudOff, TriangleAlert } from 'lucide-react'
import { useSyncExternalStore } from 'react'
import { manuscriptCountsWords, type ProjectLanguage } from '../../../../../shared/novel/index.ts'
import type { Saving, ValueStore } from '../../../../editor/index.ts'
import { Icon, Spinner } from '../../../../kit/index.ts'
import { cn, StatusMessage, useTranslation } from '../../../../shell/index.ts'
import { describeSave, describeSync } from './describe-save.ts'
import { useDraftedToday } from './use-drafted-today.ts'

interface WritingEditorFooterProps {
  projectId: string
  chapterId: string
  language: ProjectLanguage
  wordCount: ValueStore<number>
  caretWordIndex: ValueStore<number>
  /**
   * Holds the state of the disk and that of the cloud together, so both texts below speak of the
   * same moment.
   */
  saving: ValueStore<Saving>
}

/**
 * Rounded up to whole minutes: 221 words give 2. An empty chapter gives 1, as `|| 1` replaces the
 * 0.
 */
const WORDS_A_MINUTE = 220
/** What has no room beside the rest falls into a second line, which is out of sight. */
const ONE_LINE = 'flex h-5 flex-wrap gap-x-4 overflow-hidden leading-5'

/** How long the chapter is, and whether what was typed is safe. */
export function WritingEditorFooter({
  projectId,
  chapterId,
  language,
  wordCount,
  caretWordIndex,
  saving,
}: WritingEditorFooterProps) {
  const { t, lang } = useTranslation()
  const count = useSyncExternalStore(wordCount.subscribe, wordCount.getSnapshot)
  const caret = useSyncExternalStore(caretWordIndex.subscribe, caretWordIndex.getSnapshot)
  // The snapshot is an object, so the store must hand out the same one until something changes;
  // React compares by identity and would otherwise draw without end.
  const saved = useSyncExternalStore(saving.subscribe, saving.getSnapshot)
  // Gets the live count and not the stored one, so the day's sum moves with each word typed.
  const today = useDraftedToday(projectId, chapterId, count)
  const inWords = manuscriptCountsWords(language)
  const save = describeSave(saved, t, lang)
  // Worked out even when the disk is in trouble, though the cloud is not mentioned then.
  const cloud = describeSync(saved.syncStatus, t, lang)
  const look =
    'flex h-14 items-center border-t border-(--color-border) bg-(--color-background-surface) px-(--prose-margin) text-(length:--text-supporting-size) text-(--color-text-secondary)'
  // Nothing else matters then, and what to do about it takes two lines.
  if (save.tone === 'error' || save.tone === 'warning') {
    // All hooks have run by now. One that was added below this return would be skipped on some
    // renders, which React does not allow.
    return (
      <footer className={look}>
        <StatusMessage tone={save.tone}>{save.text}</StatusMessage>
      </footer>
    )
  }
  // Past the return above, `save.tone` can only be working, success or neutral, and neutral has no
  // sign. The two halves use `ONE_LINE`, so their items wrap out of sight one by one, the last
  // first. That makes the order of the spans an order of importance.
  return (
    <footer
      className={cn(
        look,
        'grid gap-4 whitespace-nowrap tabular-nums',
        // How long the chapter is goes before how it is saved, unless something is wrong there.
        cloud.tone === 'warning' || cloud.tone === 'error'
          ? 'grid-cols-[minmax(min-content,1fr)_minmax(min-content,max-content)]'
          : 'grid-cols-[minmax(min-content,max-content)_minmax(min-content,1fr)]',
      )}
    >
      <div className={ONE_LINE}>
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
      {/* Where the caret stands gives way first. */}
      <div className={cn(ONE_LINE, 'justify-end')}>
        <span className="flex items-center gap-1.5">
          {save.tone === 'working' && <Spinner size="sm" shade="subtle" />}
          {save.tone === 'success' && <Icon icon={Check} size="sm" />}
          {save.text}
        </span>
        <CloudLine {...cloud} />
        <span>{t('editor.footer.cursorPosition', { count: caret.toLocaleString(lang) })}</span>
      </div>
    </footer>
  )
}

/**
 * There is no sign for `working`, because `CloudLine` shows a spinner for it before it looks here.
 * Any further tone needs an entry.
 */
const SIGNS = { neutral: Cloud, success: CloudCheck, warning: TriangleAlert, error: CircleAlert }

/**
 * `isOff` overrides the sign of the tone: disabled and signed out are both neutral, like "ready",
 * and only the struck cloud sets them apart. Neutral, working and success keep the colour of the
 * footer.
 */
function CloudLine({ tone, text, isOff }: ReturnType<typeof describeSync>) {
  return (
    <span
      className={cn(
        'flex items-center gap-1.5',
        tone === 'warning' && 'text-(--color-text-warning)',
        tone === 'error' && 'text-(--color-text-error)',
      )}
    >
      {tone === 'working' ? (
        <Spinner size="sm" shade="subtle" />
      ) : (
        <Icon icon={isOff ? CloudOff : SIGNS[tone]} size="sm" />
      )}
      {text}
    </span>
  )
}
