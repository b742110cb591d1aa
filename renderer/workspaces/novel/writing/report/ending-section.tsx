/*
 * Tells in one sentence how the chapter's last stretch reads, with the number of characters looked
 * at, and adds a second line when a sentimental formula was found. `endingKey` chooses the
 * sentence from the shape and flags of the ending.
 */
import type { ChapterReport } from '../../../../../shared/review/index.ts'
import { type MessageKey, useTranslation } from '../../../../shell/index.ts'
import { ReportSection } from './report-section.tsx'

/** How the chapter lets its reader go. */
export function EndingSection({ ending }: { ending: NonNullable<ChapterReport['ending']> }) {
  const { t, lang } = useTranslation()
  return (
    <ReportSection title={t('editor.report.ending.title')}>
      <p>{t(endingKey(ending), { count: ending.tailChars.toLocaleString(lang) })}</p>
      {'hasSentimentalFormula' in ending && ending.hasSentimentalFormula && (
        <p className="text-(--color-text-secondary)">{t('editor.report.ending.sentimental')}</p>
      )}
    </ReportSection>
  )
}

/**
 * The order matters. An ending with `mode` is the other shape of the union and is settled by its
 * quotation alone; after that, flat goes before the rest, and both flags together are asked for
 * before either alone.
 */
function endingKey(ending: NonNullable<ChapterReport['ending']>): MessageKey {
  if ('mode' in ending)
    return ending.hasQuotation
      ? 'editor.report.ending.structuralQuotation'
      : 'editor.report.ending.structuralPlain'
  if (ending.isFlat) return 'editor.report.ending.flat'
  if (ending.hasDialogue && ending.hasAction) return 'editor.report.ending.dialogueAndAction'
  return ending.hasDialogue ? 'editor.report.ending.dialogue' : 'editor.report.ending.action'
}
