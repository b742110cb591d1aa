/*
 * Draws the head of a report: author, title, thesis and lead, then the reading coverage and its
 * limits if the snapshot has a scope. A word cloud stands beside the text when there are words for
 * it. The selected word belongs to the parent and only passes through here, whereas the lead keeps
 * its own folded state.
 */
import { useState } from 'react'
import type { ResearchReport } from '../../../../../shared/research/index.ts'
import { Button, ThemeProvider, useTruncation } from '../../../../kit/index.ts'
import { cn, useTranslation } from '../../../../shell/index.ts'
import { ReportWordCloud } from '../cloud/report-word-cloud.tsx'
import { ReportMarkdown } from '../markdown/report-markdown.tsx'
import type { ReportStructure } from '../structure/report-structure.ts'
import { ReadingCoverage } from './reading-coverage.tsx'
import { ResearchReadingScope } from './reading-scope.tsx'

interface ReportHeroProps {
  report: ResearchReport
  structure: ReportStructure
  /** Of the cloud. */
  selectedWord: string
  onSelectWord: (word: string) => void
}

/**
 * One array for all renders, so that chapters keeps its identity when there are no statistics.
 */
const NONE: readonly never[] = []

/** The book, what the report says of it in a sentence, and how much of it was read. Dark in both schemes. */
export function ReportHero({ report, structure: { hero }, selectedWord, onSelectWord }: ReportHeroProps) {
  const { t } = useTranslation()
  const { bookTitle, bookAuthor, language, snapshot } = report
  // May be missing, and then the whole footer is left out. A scope that lacks catalogComplete
  // counts as complete, because the default is spread in before it.
  const { scope } = snapshot
  const statistics = snapshot.version === 4 ? snapshot.statistics : undefined
  // TypeScript carries this check over to statistics in the markup below, which works only while
  // both are const. An empty word list counts as no cloud.
  const hasCloud = statistics !== undefined && statistics.words.length > 0
  return (
    <ThemeProvider theme="dark">
      <section
        className="report-hero"
        data-velmor-media="dark"
        data-report-hero=""
        data-cloud={hasCloud || undefined}
      >
        <div className="report-hero-text">
          <p className="report-secondary">{bookAuthor || t('reportReader.unknownAuthor')}</p>
          <h1 className="manuscript" lang={language}>
            {bookTitle}
          </h1>
          {hero.thesis && (
            <p className="thesis" lang={language}>
              {hero.thesis}
            </p>
          )}
          {hero.lead && <ReportLead content={hero.lead} />}
          {scope && (
            <footer>
              <ReadingCoverage
                scope={{ catalogComplete: true, ...scope }}
                chapters={statistics?.chapters ?? NONE}
              />
              <ResearchReadingScope
                scope={scope}
                limitations={snapshot.version === 4 ? snapshot.limitations : undefined}
              />
            </footer>
          )}
        </div>
        {hasCloud && (
          <ReportWordCloud
            words={statistics.words}
            sourceUnitCount={statistics.chapters.length}
            selectedWord={selectedWord}
            onSelectWord={onSelectWord}
          />
        )}
      </section>
    </ThemeProvider>
  )
}

/**
 * Has to agree with the class line-clamp-4 below: this number is for measuring, the class does the
 * cutting.
 */
const LEAD_LINES = 4

/** Some reports begin with a page of it, and what the reader can do with them stands below. */
function ReportLead({ content }: { content: string }) {
  const { t } = useTranslation()
  const [isWhole, setWhole] = useState(false)
  // Unfolded, the lead is no longer clamped and the limit is 0. The button therefore also depends
  // on isWhole; otherwise the way back could vanish as soon as the text is shown in full.
  const { ref, isTruncated } = useTruncation({ maxLines: isWhole ? 0 : LEAD_LINES })
  return (
    <>
      <div ref={ref} className={cn(!isWhole && 'line-clamp-4')}>
        <ReportMarkdown content={content} className="report-lead" />
      </div>
      {(isTruncated || isWhole) && (
        <Button
          variant="ghost"
          size="sm"
          className="-ms-2.5 self-start"
          aria-expanded={isWhole}
          label={t(isWhole ? 'novel.hero.showLess' : 'novel.hero.showAll')}
          onClick={() => setWhole(!isWhole)}
        />
      )}
    </>
  )
}
