/*
 * Gives a button that unfolds how much text the report rests on and what limits it. The state is
 * local and starts closed, and the panel is mounted only while open.
 */
import { ChevronRight } from 'lucide-react'
import { useId, useState } from 'react'
import type { ReadingScope } from '../../../../../shared/research/index.ts'
import { Button, Icon } from '../../../../kit/index.ts'
import { cn, useTranslation } from '../../../../shell/index.ts'
import { ReportMarkdown } from '../markdown/report-markdown.tsx'

interface ResearchReadingScopeProps {
  scope: Pick<ReadingScope, 'charactersRead' | 'readChapters' | 'readPages' | 'limitation'>
  /** In the report's own words. */
  limitations: string | undefined
}

/** What nobody may take from the report, folded away. */
export function ResearchReadingScope({ scope, limitations }: ResearchReadingScopeProps) {
  const { t, lang } = useTranslation()
  // Ties the button to the panel it opens, and stays unique when several of these stand on a page.
  const id = useId()
  const [isOpen, setOpen] = useState(false)
  // The report's own limitations come first, then the limitation of the scope, then a general
  // caveat. Limitations of nothing but spaces are trimmed to an empty string and so fall through
  // to the next.
  const { charactersRead, readChapters, readPages, limitation } = scope
  // The count goes in as text already grouped for the reader's language.
  const count = (value: number) => ({ count: value.toLocaleString(lang) })
  return (
    <>
      <Button
        variant="disclosure"
        size="sm"
        label={t('reportReader.scopeNote')}
        endContent={
          <Icon icon={ChevronRight} size="sm" className={cn('transition-transform', isOpen && 'rotate-90')} />
        }
        aria-expanded={isOpen}
        aria-controls={id}
        className="report-scope-button"
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <div id={id} className="report-scope">
          <p>
            {t('deconstruction.report.charactersRead', count(charactersRead))}
            {readPages === undefined &&
              ` · ${t('deconstruction.report.chaptersTouched', count(readChapters))}`}
          </p>
          <ReportMarkdown
            content={limitations?.trim() || limitation || t('deconstruction.report.scopeCaveat')}
          />
        </div>
      )}
    </>
  )
}
