/*
 * Lays out the body of a report: the rail, the answer index, and the sections grouped by act.
 * Sections appear in order as the drawn count of the parent grows, and the checklist follows once
 * the last one stands. Jumps from either navigation come together in one function, which has
 * everything drawn before it looks for its target. A version 3 snapshot takes a path of its own,
 * as a single text.
 */
import { Fragment } from 'react'
import {
  legacyResearchReportText,
  type MarkdownReport,
  type ReportSectionKey,
  type ResearchReportSnapshot,
} from '../../../../shared/research/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { ReportLeadFigure } from './figures/lead-figure.tsx'
import { useReportDocument } from './markdown/report-document.ts'
import { ReportMarkdown } from './markdown/report-markdown.tsx'
import type { ReportReading } from './notes/report-reading.ts'
import { ReportActDivider } from './panels/report-act-divider.tsx'
import { ReportChecklist } from './panels/report-checklist.tsx'
import { ReportAnswerIndex, ReportRail } from './panels/report-contents.tsx'
import { actsOf, type ReportStructure, type SectionEntry } from './structure/report-structure.ts'
import { DRAWING } from './use-reading-position.ts'
import { useReportContents } from './use-report-contents.ts'

interface ResearchReportContentProps {
  snapshot: ResearchReportSnapshot
  reading: ReportReading
  structure: ReportStructure
  /** How many sections stand there already. */
  drawn: number
  /**
   * Called before a jump, as the target may lie behind the last section drawn.
   */
  drawAll: () => void
}

/** The contents of a report, and its texts in their order. */
export function ResearchReportContent({
  snapshot,
  reading,
  structure,
  drawn,
  drawAll,
}: ResearchReportContentProps) {
  const { sections } = structure
  // Can be one shorter than sections: the rail and the index still list an introduction that
  // stands wholly in the hero.
  const shown = shownSections(structure)
  // The keys go in as one string, which compares by value, while a new array would differ on every
  // render.
  const { container, active } = useReportContents(sections.map(({ key }) => key).join('|'))
  const jump = (key: ReportSectionKey) => {
    // Must come before the lookup, which finds only what is in the DOM. A section not yet there
    // would leave place undefined, and the jump would do nothing.
    drawAll()
    // The hero lies outside the container, so the search starts from the article around both.
    const report = container.current?.closest('.report')
    const isInHero = !shown.some((section) => section.key === key)
    const place = report?.querySelector<HTMLElement>(
      isInHero ? '[data-report-hero]' : `[data-report-section="${key}"]`,
    )
    place?.scrollIntoView()
    // The next Tab goes on from there.
    if (place) place.tabIndex = -1
    // The scrolling is done already, and focus must not move the page a second time. It needs the
    // tabIndex from above, since a section takes no focus by itself.
    place?.focus({ preventScroll: true })
  }
  // Stands after the hooks, so that their order is the same for both kinds of snapshot. From here
  // on the snapshot is a MarkdownReport.
  if (snapshot.version === 3) return <EarlierReport snapshot={snapshot} reading={reading} />
  // The first sections in reading order. With drawn at 2 and three sections in the first act, that
  // act shows two of them and the later acts nothing.
  const there = new Set(shown.slice(0, drawn).map(({ key }) => key))
  return (
    <>
      <ReportRail
        sections={sections}
        active={sections.find(({ key }) => key === active)?.key}
        onJump={jump}
      />
      <div ref={container} className="report-text">
        <ReportAnswerIndex sections={sections} onJump={jump} />
        {actsOf(shown).map(({ act, entries }) => {
          const ready = entries.filter(({ key }) => there.has(key))
          // An act without a drawn section gets no divider, or its heading would stand over
          // nothing.
          if (ready.length === 0) return null
          return (
            <Fragment key={act.key}>
              <ReportActDivider act={act.key} />
              {ready.map((section) => (
                <ReportSection
                  key={section.key}
                  section={section}
                  snapshot={snapshot}
                  structure={structure}
                  reading={reading}
                />
              ))}
            </Fragment>
          )
        })}
        {drawn < shown.length ? <div {...{ [DRAWING]: '' }} /> : <ReportChecklist snapshot={snapshot} />}
      </div>
    </>
  )
}

/** Without an introduction that stands in the hero as a whole. */
export const shownSections = ({ sections, bodies }: ReportStructure): SectionEntry[] =>
  sections.filter(({ key }) => key !== 'positioning' || bodies.positioning)

interface ReportSectionProps {
  section: SectionEntry
  snapshot: MarkdownReport
  structure: ReportStructure
  reading: ReportReading
}

/**
 * Draws the heading, then the thesis if it was taken out of the body, then the figure and the
 * text. A thesis that was not promoted still stands in the body and would appear twice.
 */
function ReportSection({
  section: { key, number, thesis },
  snapshot,
  structure: { outlines, bodies },
  reading,
}: ReportSectionProps) {
  const { t } = useTranslation()
  const { language } = useReportDocument()
  // Can be missing or empty; heading and figure are drawn all the same.
  const body = bodies[key]
  // The first thesis is the headline of the whole report.
  const hasHeadline = outlines[key]?.promoted && key !== 'positioning'
  return (
    <section data-report-section={key}>
      <h2>
        <span className="report-number">{number}</span>
        {t(`reportReader.${key}`)}
      </h2>
      {hasHeadline && (
        <p className="report-thesis" lang={language}>
          {thesis}
        </p>
      )}
      <ReportLeadFigure section={key} snapshot={snapshot} />
      {body && <ReportMarkdown content={body} reading={reading} sectionId={key} studies />}
    </section>
  )
}

/** Reports of earlier versions have no sections. */
function EarlierReport({
  snapshot,
  reading,
}: {
  snapshot: Extract<ResearchReportSnapshot, { version: 3 }>
  reading: ReportReading
}) {
  // The older text is asked for in one of two languages: "zh-CN" stays, and anything else, or
  // none, becomes "en-US".
  const { language = 'en-US' } = useReportDocument()
  return (
    <div className="report-text">
      <section data-report-section="body">
        <ReportMarkdown
          content={legacyResearchReportText(snapshot, language === 'zh-CN' ? language : 'en-US')}
          reading={reading}
        />
      </section>
    </div>
  )
}
