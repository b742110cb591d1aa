/*
 * Draws one chart as a section of the overview: platform and source, name, a button that opens the
 * chart alone, and its books. The list passes through booksOf, which the page of a single chart
 * uses as well, so both views filter alike. The book with rank 1 gets the large LeadingBook, the
 * others get a RankingBookRow.
 */
import { useNavigate } from '@tanstack/react-router'
import { ChevronRight } from 'lucide-react'
import { useDeferredValue } from 'react'
import type { RankingChart, RankingEntry } from '../../../../shared/research/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { platformName } from './platform-names.ts'
import { LeadingBook, NOTE, RankingBookRow } from './ranking-book-row.tsx'

/**
 * Without the filter this hands back the chart's own array, not a copy, so callers must not sort
 * or change it in place.
 */
export const booksOf = ({ entries }: RankingChart, officialOnly: boolean): RankingEntry[] =>
  officialOnly ? entries.filter(({ official }) => official) : entries

/** Drawn at once. All charts together have too many books for that; the others follow while the author looks at these. */
const FIRST_BOOKS = 5

/** A chart among others. */
export function ChartPreview({ chart, officialOnly }: { chart: RankingChart; officialOnly: boolean }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { id, snapshotId, name, language } = chart
  const books = booksOf(chart, officialOnly)
  // The first render draws at most five books, and React then renders the full list at low
  // priority. When the filter changes, the former list stays drawn until that render is done,
  // whereas the empty notice below goes by the current list.
  const drawn = useDeferredValue(books, books.slice(0, FIRST_BOOKS))
  return (
    <section aria-labelledby={`chart-${id}`}>
      <p className={NOTE}>
        {platformName(chart.platform, t)} · <SourceLink chart={chart} />
      </p>
      <header className="flex items-center">
        <Heading level={3} id={`chart-${id}`} lang={language} className="grow">
          {name}
        </Heading>
        <Button
          variant="ghost"
          size="sm"
          label={t('rankings.full')}
          aria-label={`${t('rankings.full')} · ${name}`}
          endContent={<ChevronRight className="size-3.5" aria-hidden="true" />}
          className="-me-2.5"
          onClick={() =>
            void navigate({
              to: '/references',
              // The other search values stay, so market and filter outlast the visit to the chart.
              // Both chart and snapshot must be set, since RankingsDiscovery opens a chart only
              // when it has the two. The notice about an unavailable chart is cleared.
              search: (before) => ({
                ...before,
                chart: id,
                snapshot: snapshotId,
                rankingUnavailable: undefined,
              }),
              state: { cameFromList: true },
            })
          }
        />
      </header>
      {books.length === 0 && <p className="pt-3 text-(--color-text-secondary)">{t('rankings.noReports')}</p>}
      <ol>
        {drawn.map((entry) =>
          entry.rank === 1 ? (
            <LeadingBook key={entry.bookId} entry={entry} language={language} />
          ) : (
            <RankingBookRow key={entry.bookId} entry={entry} language={language} />
          ),
        )}
      </ol>
    </section>
  )
}

export function SourceLink({ chart: { sourceUrl, name } }: { chart: RankingChart }) {
  const { t } = useTranslation()
  return (
    <a
      href={sourceUrl}
      target="_blank"
      rel="noopener noreferrer"
      aria-label={`${t('rankings.source')} · ${name}`}
      className="underline decoration-(--color-border-emphasized) underline-offset-3"
    >
      {t('rankings.source')} ↗
    </a>
  )
}
