/*
 * Renders one Markdown text of a report with the report's own components and transforms. Language
 * and term finder come from the surrounding report context. With a `reading`, the selection tools
 * are placed beside the body and get the root element, in which they can find the drawn text.
 */
import { useId, useMemo, useRef } from 'react'
import type { ReportPlace } from '../../../../../shared/research/index.ts'
import { cn, Markdown } from '../../../../shell/index.ts'
import type { ReportReading } from '../notes/report-reading.ts'
import { ReportSelectionTools } from '../notes/report-selection-tools.tsx'
import { reportElements } from './elements.tsx'
import { useReportDocument } from './report-document.ts'
import { reportBlocks, reportSidenotes, reportSources, reportStudies, reportTerms } from './transforms.ts'

interface ReportMarkdownProps {
  content: string
  /** With it passages can be marked and asked about. */
  reading?: ReportReading
  sectionId?: ReportPlace
  /** Whether headings open cases. */
  studies?: boolean
  className?: string
}

/** A text of a report, with the signs that reports have of their own. */
export function ReportMarkdown({
  content,
  reading,
  sectionId = 'body',
  studies = false,
  className,
}: ReportMarkdownProps) {
  // The same text may be drawn twice on a page; a prefix of its own for each instance keeps their
  // ids apart.
  const id = useId()
  const { language, findTerms } = useReportDocument()
  const root = useRef<HTMLDivElement>(null)
  // The order matters: sources skip the callouts that blocks have marked, and terms skip the
  // asides that sidenotes have made. The list keeps its identity until the finder or `studies`
  // changes.
  const transforms = useMemo(
    () => [
      reportBlocks,
      reportSources,
      reportSidenotes,
      ...(findTerms ? [reportTerms(findTerms)] : []),
      ...(studies ? [reportStudies] : []),
    ],
    [findTerms, studies],
  )
  return (
    <div ref={root} className={cn('report-markdown', className)}>
      {reading && (
        <ReportSelectionTools rootRef={root} sectionId={sectionId} reading={reading} content={content} />
      )}
      <div className="report-markdown-body" lang={language}>
        <Markdown
          content={content}
          components={reportElements}
          transforms={transforms}
          idPrefix={`report-${id}-`}
        />
      </div>
    </div>
  )
}
