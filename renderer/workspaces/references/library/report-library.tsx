import { Link, useNavigate, useSearch } from '@tanstack/react-router'
import { BookOpenCheck } from 'lucide-react'
import { useState } from 'react'
import { PROJECT_GENRES } from '../../../../shared/novel/index.ts'
import {
  type DirectoryStatus,
  LIBRARY_FILTERS,
  LIBRARY_PAGE_SIZE,
  type ResearchLibraryEntry,
  withoutTime,
} from '../../../../shared/research/index.ts'
import { isLanguage, type Language } from '../../../../shared/text/index.ts'
import { Button } from '../../../kit/index.ts'
import {
  BookCover,
  Delayed,
  ErrorState,
  formatFriendlyDate,
  GreyLines,
  PROJECT_LANGUAGE_OPTIONS,
  quillVane,
  requireSignedInAccount,
  SearchInput,
  Selector,
  useClock,
  useRead,
  useTranslation,
  WorkspacePagination,
} from '../../../shell/index.ts'
import { useRankingCover } from '../rankings/ranking-covers.ts'
import { CATALOGUE_NEWS } from '../rankings/use-charts.ts'
import { reportAngle } from '../report/report-title.ts'
import { useLibraryFilter } from '../use-library-filter.ts'
import { useListQuery } from '../use-list-query.ts'
import { DeconstructionCreateDialog } from './deconstruction-create-dialog.tsx'

declare module '@tanstack/history' {
  interface HistoryState {
    /** The entry before this one is the list in which it stands. */
    cameFromList?: true
  }
}

/** All reports that the author can read. */
export function ReportLibrary() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { text, setText, query } = useListQuery()
  const { libraryPage = 1, reportLanguage } = useSearch({ from: '/references' })
  const { filter, isKnown, choose } = useLibraryFilter()
  const request = { query, language: reportLanguage ?? 'all', filter, page: libraryPage } as const
  const { value, error, isLoading, refresh } = useRead(
    `research-library:${JSON.stringify(request)}`,
    () => quillVane.listResearchBooks(request),
    { shows: ['reports'], refetchOn: CATALOGUE_NEWS, isEnabled: isKnown },
  )
  const beginAnew = (change: { reportLanguage?: Language } = {}) =>
    void navigate({
      to: '/references',
      search: ({ libraryPage: _page, ...before }) => ({ ...before, ...change }),
      replace: true,
    })
  return (
    <>
      <div className="flex gap-2">
        <SearchInput
          label={t('researchReferences.search')}
          placeholder={t('researchReferences.search')}
          value={text}
          onChange={setText}
          wrapClassName="grow"
        />
        <Selector
          label={t('rankings.language')}
          isLabelHidden
          width="auto"
          value={reportLanguage ?? 'all'}
          options={[{ value: 'all', label: t('rankings.allLanguages') }, ...PROJECT_LANGUAGE_OPTIONS]}
          onChange={(language) => beginAnew({ reportLanguage: isLanguage(language) ? language : undefined })}
        />
        <Selector
          label={t('official.origin')}
          isLabelHidden
          width="auto"
          value={filter}
          options={LIBRARY_FILTERS.map((origin) => ({
            value: origin,
            label: t(`official.reports.${origin}`),
          }))}
          onChange={(origin) => {
            choose(LIBRARY_FILTERS.find((known) => known === origin) ?? 'all')
            beginAnew()
          }}
        />
      </div>
      {error !== undefined && !isLoading && !value && (
        <ErrorState retry={refresh}>{t('researchReferences.loadFailed')}</ErrorState>
      )}
      {(!value ? isLoading : value.total === 0 && value.cloudStatus === 'loading') && (
        <Delayed>
          <GreyLines />
        </Delayed>
      )}
      {value && <OfficialStatus status={value.cloudStatus} refresh={refresh} />}
      {value?.total === 0 && value.cloudStatus !== 'loading' && (
        <p className="pt-6 text-(--color-text-secondary)">
          {t(
            query || reportLanguage || filter !== 'all'
              ? 'researchReferences.nothingFound'
              : 'researchReferences.empty',
          )}
        </p>
      )}
      {value && (
        <ul className="mt-4 grid grid-cols-[repeat(auto-fill,minmax(min(100%,320px),1fr))] gap-x-6">
          {value.items.map((entry) => (
            <ReportCard key={entry.key} entry={entry} />
          ))}
        </ul>
      )}
      {value && value.total > LIBRARY_PAGE_SIZE && (
        <WorkspacePagination
          page={value.page}
          totalPages={Math.ceil(value.total / LIBRARY_PAGE_SIZE)}
          onPageChange={(page) =>
            void navigate({ to: '/references', search: (before) => ({ ...before, libraryPage: page }) })
          }
        />
      )}
    </>
  )
}

/** Says so only when something is amiss: the author's own reports stand there in any case. */
function OfficialStatus({ status, refresh }: { status: DirectoryStatus; refresh: () => Promise<void> }) {
  const { t } = useTranslation()
  if (status !== 'partial' && status !== 'unavailable') return null
  return (
    <ErrorState retry={refresh} className="mt-4">
      {t(`official.reports.${status}`)}
    </ErrorState>
  )
}

function ReportCard({ entry }: { entry: ResearchLibraryEntry }) {
  const { t } = useTranslation()
  const now = useClock()
  const { reportId, official, cover, title, bookTitle, author, genre, language, updatedAt } = entry
  const angle = reportAngle(title, bookTitle)
  const { url, observe } = useRankingCover(cover?.bookId ?? '', cover?.picture ?? null)
  return (
    <li>
      <Link
        to="/references"
        search={{
          view: 'library',
          ...(official ? { book: official.bookId, official: official.pairId } : { report: reportId! }),
        }}
        state={{ cameFromList: true }}
        className="flex h-28 items-center gap-4 border-b border-(--color-border) -outline-offset-2"
      >
        <span ref={observe} aria-hidden="true">
          <BookCover
            title={bookTitle}
            coverUrl={url}
            genre={coverGenre(genre, bookTitle)}
            size="custom"
            hasWords={false}
            className="aspect-17/24 w-[60px]"
          />
        </span>
        <span className="min-w-0 grow">
          <span lang={language} className="manuscript block truncate text-[17px] leading-6 font-semibold">
            {bookTitle || withoutTime(title)}
          </span>
          {angle && (
            <span lang={language} className="block truncate">
              {angle}
            </span>
          )}
          <span className="mt-1 block truncate text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {(author || genre) && (
              <>
                <span lang={language}>{[author, genre].filter(Boolean).join(' · ')}</span>
                {' · '}
              </>
            )}
            {official ? t('official.reports.one') : formatFriendlyDate(updatedAt, t, now)}
          </span>
        </span>
      </Link>
    </li>
  )
}

/** Reports name genres in their own words: what none of ours is like gets one of the covers, and always the same. */
function coverGenre(genre: string | null, bookTitle: string): string {
  const known = PROJECT_GENRES.find((one) => genre && (one.includes(genre) || genre.includes(one)))
  return (
    known ?? PROJECT_GENRES[(bookTitle.length * 7 + bookTitle.charCodeAt(0)) % PROJECT_GENRES.length] ?? ''
  )
}

/** Begins another report. */
export function DeconstructButton() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { revision } = useSearch({ from: '/references' })
  const [isOpen, setOpen] = useState(false)
  const close = () => {
    setOpen(false)
    if (revision)
      void navigate({
        to: '/references',
        search: (before) => ({ ...before, revision: undefined }),
        replace: true,
      })
  }
  return (
    <>
      <Button
        variant="primary"
        icon={BookOpenCheck}
        label={t('deconstruction.create.title')}
        onClick={() => {
          if (requireSignedInAccount()) setOpen(true)
        }}
      />
      {(isOpen || revision) && <DeconstructionCreateDialog revisionId={revision} onClose={close} />}
    </>
  )
}
