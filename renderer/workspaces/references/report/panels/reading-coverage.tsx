/*
 * Shows reading progress as a row of chapter cells with one line of text under it. The scope and
 * the measured chapters go through coverageCells, and the state of each cell becomes a data
 * attribute that the pointer handler reads back. While a cell is hovered, the line names that
 * chapter and its state; otherwise it gives the summary, which also labels the row.
 */
import { type PointerEvent, useMemo, useState } from 'react'
import type { ReadingScope } from '../../../../../shared/research/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import type { MeasuredChapter } from '../figures/chapter-axis.ts'
import { namedChapter } from '../figures/named.ts'
import { type CoverageCell, coverageCells } from './coverage.ts'

interface ReadingCoverageProps {
  scope: ReadingScope
  chapters: readonly MeasuredChapter[]
}

/** Which chapters were read, and how much that is. */
export function ReadingCoverage({ scope, chapters }: ReadingCoverageProps) {
  const { t, lang } = useTranslation()
  const [hovered, setHovered] = useState<CoverageCell>()
  const { cells, hasMore } = useMemo(() => coverageCells(scope, chapters), [scope, chapters])
  const { readPages, fullyReadChapters, readChapters, knownChapters, catalogComplete } = scope
  const amount = scope.charactersRead.toLocaleString(lang, {
    notation: 'compact',
    maximumFractionDigits: 1,
    useGrouping: 'always',
  })
  // Without readPages the amount is told in chapters. An incomplete catalog that knows fewer
  // chapters than were read gives "?" as the total: 5 read and 3 known would otherwise contradict
  // each other.
  const summary =
    readPages === undefined
      ? t('reportReader.coverage', {
          read: fullyReadChapters,
          known: catalogComplete || knownChapters >= readChapters ? knownChapters : '?',
          amount,
        })
      : t('reportReader.coveragePages', { pages: readPages, amount })
  const look = ({ target }: PointerEvent) => {
    const ordinal = target instanceof HTMLElement ? target.dataset.ordinal : undefined
    // An ordinal is also the index of its cell, as coverageCells counts from 0. Anything without
    // an ordinal, such as the "…", brings the summary back.
    setHovered(ordinal === undefined ? undefined : cells[Number(ordinal)])
  }
  return (
    <>
      <div
        className="report-coverage"
        // Between so many there is no room for gaps.
        data-many={cells.length > 200 || undefined}
        role="img"
        aria-label={summary}
        onPointerOver={look}
        onPointerLeave={() => setHovered(undefined)}
      >
        {cells.map(({ ordinal, state }) => (
          <i key={ordinal} data-state={state} data-ordinal={ordinal} />
        ))}
        {hasMore && <span>…</span>}
      </div>
      <p className="mt-2 tabular-nums" aria-live="polite">
        {hovered
          ? [namedChapter(hovered, chapters, t), t(`reportReader.coverageState.${hovered.state}`)]
              .filter(Boolean)
              .join(' · ')
          : summary}
      </p>
    </>
  )
}
