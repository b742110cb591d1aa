/*
 * Draws a ranked book in three forms: a compact row, the large leader of a chart, and the wide row
 * of a chart opened alone. All three are put together from the same small parts for title, author,
 * synopsis and buttons, so a change to a part shows in each form. StartButton hands the book to
 * useRankedResearch, while ReportButtons leads to reports that exist already. The chart's language
 * is passed down to mark the book's own texts, as it can differ from the language of the
 * interface.
 */
import { useNavigate } from '@tanstack/react-router'
import { BookOpenCheck } from 'lucide-react'
import type { PointerEvent } from 'react'
import type { OfficialBook, RankingEntry } from '../../../../shared/research/index.ts'
import type { Language } from '../../../../shared/text/index.ts'
import { Button } from '../../../kit/index.ts'
import { cn, PROJECT_LANGUAGE_OPTIONS, useTranslation } from '../../../shell/index.ts'
import type { ReferencesSearch } from '../search.ts'
import { RankingCover } from './ranking-cover.tsx'
import { useRankedResearch } from './use-ranked-research.ts'

/**
 * Shared with the chart preview and the rankings page, so that secondary lines look the same
 * everywhere.
 */
export const NOTE = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)'

interface RankingBookRowProps {
  entry: RankingEntry
  /** Of the chart, and so of its books. */
  language: Language
}

/** A book in the overview. */
export function RankingBookRow({ entry, language }: RankingBookRowProps) {
  // The start button of this row is only transparent until the row is hovered or has focus. It
  // stays in the document, so the keyboard can reach it, and that focus then makes it visible.
  // Taking it out instead would leave nothing to focus.
  const { rank, synopsis } = entry
  return (
    <li className="group relative -mx-2 grid min-h-23 grid-cols-[16px_44px_minmax(0,1fr)] items-center gap-x-3 px-2 py-3 before:absolute before:inset-x-2 before:top-0 before:border-t before:border-(--color-border) focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover)">
      <span className={cn(NOTE, 'tabular-nums')}>{rank}</span>
      <RankingCover entry={entry} className="w-11" />
      <div className="min-w-0">
        <BookTitle entry={entry} language={language} />
        <ByWhom entry={entry} language={language} />
        {synopsis && (
          <Excerpt language={language} className="text-(length:--text-supporting-size) leading-5">
            {synopsis}
          </Excerpt>
        )}
        <ReportButtons entry={entry} className="-ms-2.5" />
      </div>
      <span className="absolute end-2 top-3 rounded-(--radius-element) bg-(--color-background-surface) opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
        <StartButton entry={entry} />
      </span>
    </li>
  )
}

/** The book that leads the chart. */
export function LeadingBook({ entry, language }: RankingBookRowProps) {
  // ChartPreview picks this form by rank and not by position. If the filter drops the book with
  // rank 1, the chart has no leader and starts with an ordinary row.
  const { t } = useTranslation()
  return (
    <li className="grid grid-cols-[96px_minmax(0,1fr)] items-center gap-x-4 pt-3 pb-4">
      <RankingCover entry={entry} className="w-24" />
      <div className="min-w-0">
        <p className={NOTE}>{`${entry.rank} · ${t('rankings.topBook')}`}</p>
        <BookTitle entry={entry} language={language} className="text-[17px] leading-6.5" />
        <ByWhom entry={entry} language={language} />
        {entry.synopsis && (
          <Excerpt language={language} className="mt-1">
            {entry.synopsis}
          </Excerpt>
        )}
        <p className="mt-2 flex flex-wrap">
          <StartButton entry={entry} isFeatured />
          <ReportButtons entry={entry} />
        </p>
      </div>
    </li>
  )
}

/** A book in its chart alone, where there is room for all of it. */
export function WholeBookRow({ entry, language }: RankingBookRowProps) {
  // Here the buttons have a column of their own. The start button keeps its place while it is
  // transparent, so nothing shifts on hover, and the report buttons are visible all the time.
  return (
    <li className="group grid min-h-25 grid-cols-[24px_52px_minmax(0,1fr)_auto] items-center gap-x-4 border-t border-(--color-border) px-2 py-2.5 focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover)">
      <span className={cn(NOTE, 'tabular-nums')}>{entry.rank}</span>
      <RankingCover entry={entry} className="w-13" />
      <div className="min-w-0">
        <BookTitle entry={entry} language={language} />
        <ByWhom entry={entry} language={language} />
        {entry.synopsis && <Excerpt language={language}>{entry.synopsis}</Excerpt>}
        {entry.official && <OfficialScope official={entry.official} />}
      </div>
      <p className="flex items-center gap-0.5">
        <span className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
          <StartButton entry={entry} />
        </span>
        <ReportButtons entry={entry} />
      </p>
    </li>
  )
}

/** What two lines don't hold, the browser shows whole. */
function showWhole({ currentTarget }: PointerEvent<HTMLElement>): void {
  // The clamp hides overflow, so scrollHeight still measures the whole text. Two pixels are
  // allowed for lines whose glyphs stick out a little: with 44 pixels visible, a scrollHeight of
  // 46 counts as fitting and 66 as cut off.
  const isCutOff = currentTarget.scrollHeight > currentTarget.clientHeight + 2
  // Measured anew at each pointer entry, because the width may have changed. A title from a
  // narrower layout is removed once the text fits.
  if (isCutOff) currentTarget.title = currentTarget.textContent
  else currentTarget.removeAttribute('title')
}

function BookTitle({ entry, language, className }: RankingBookRowProps & { className?: string }) {
  // Opens the book's page outside the program. A class name given by the caller comes last, so
  // that LeadingBook can enlarge the title.
  return (
    <a
      href={entry.url}
      target="_blank"
      rel="noopener noreferrer"
      lang={language}
      onPointerEnter={showWhole}
      className={cn('manuscript line-clamp-2 leading-5.5 font-semibold', className)}
    >
      {entry.title}
    </a>
  )
}

/**
 * Empty parts are dropped before joining, so a book with an author but no category shows the
 * author alone, without a dangling separator.
 */
const ByWhom = ({ entry: { author, category }, language }: RankingBookRowProps) => (
  <p lang={language} onPointerEnter={showWhole} className={cn(NOTE, 'line-clamp-2')}>
    {[author, category].filter(Boolean).join(' · ')}
  </p>
)

interface ExcerptProps {
  language: Language
  className?: string
  /**
   * A plain string, which showWhole can put into the title attribute through textContent without
   * losing anything.
   */
  children: string
}

const Excerpt = ({ language, className, children }: ExcerptProps) => (
  <p lang={language} onPointerEnter={showWhole} className={cn('line-clamp-2', className)}>
    {children}
  </p>
)

function StartButton({ entry, isFeatured = false }: { entry: RankingEntry; isFeatured?: boolean }) {
  const { t } = useTranslation()
  const start = useRankedResearch()
  // One report of the author's own is enough to make this a repeated start. An official report
  // does not count here.
  const isAgain = entry.reports.length > 0
  // The full wording is always in the accessible name, together with the book's title, since many
  // such buttons stand on one page. The visible label is shorter only for a first start in an
  // ordinary row.
  const whole = t(isAgain ? 'rankings.again' : 'rankings.start')
  return (
    <Button
      size="sm"
      icon={isFeatured ? BookOpenCheck : undefined}
      label={isAgain || isFeatured ? whole : t('rankings.research')}
      aria-label={`${whole} · ${entry.title}`}
      onClick={() => start(entry)}
    />
  )
}

/** What has been written about the book already. */
function ReportButtons({
  entry: { official, reports },
  className,
}: {
  entry: RankingEntry
  className?: string
}) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  // The search is given as a whole and not built on the former one, so chart, snapshot, market and
  // filter are not carried over into the report's address.
  const open = (search: ReferencesSearch) =>
    void navigate({ to: '/references', search, state: { cameFromList: true } })
  // The first report is taken for the newest, so this relies on the order of the list. The
  // button's label counts all reports but opens just this one.
  const [newest] = reports
  if (!official && !newest) return null
  return (
    <span className={cn('flex flex-wrap', className)}>
      {official && (
        <Button
          variant="ghost"
          size="sm"
          label={t('official.reports.one')}
          onClick={() => open({ view: 'rankings', book: official.bookId, official: official.pairId })}
        />
      )}
      {newest && (
        <Button
          variant="ghost"
          size="sm"
          label={t('rankings.mine', { count: reports.length })}
          onClick={() => open({ view: 'rankings', report: newest.id })}
        />
      )}
    </span>
  )
}

/** In which language the official report is, and how much of the book it knows. */
function OfficialScope({ official }: { official: OfficialBook }) {
  const { t } = useTranslation()
  const { reportLanguage, scope } = official
  // A report language that is not among the options is shown by its bare code. Below, chapter
  // numbers are named only if the count of known chapters is above zero; otherwise the line has
  // just the label and the language.
  const language =
    PROJECT_LANGUAGE_OPTIONS.find(({ value }) => value === reportLanguage)?.label ?? reportLanguage
  return (
    <p className={NOTE}>
      {scope.knownChapters > 0
        ? t('rankings.officialScope', { language, read: scope.readChapters, known: scope.knownChapters })
        : `${t('official.reports.one')} · ${language}`}
    </p>
  )
}
