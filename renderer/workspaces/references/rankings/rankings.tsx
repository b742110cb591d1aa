/*
 * Shows the rankings to a signed-in author, either as an overview of all charts or as one chart in
 * full. The address decides which, and it also holds market, filter and the notice about an
 * unavailable chart, so the controls change nothing but the search values and the views follow
 * from them. Both views read their data through the hooks in use-charts.ts and share the filter
 * box, the loading and error states and the notice about missing covers.
 */
import { useNavigate, useSearch } from '@tanstack/react-router'
import { ArrowLeft } from 'lucide-react'
import { useEffect } from 'react'
import type { RankingChart } from '../../../../shared/research/index.ts'
import { isLanguage } from '../../../../shared/text/index.ts'
import { Button, CheckboxInput, Heading } from '../../../kit/index.ts'
import {
  Delayed,
  describeIpcError,
  ErrorState,
  LANGUAGES,
  PROJECT_LANGUAGE_OPTIONS,
  type Read,
  Selector,
  SignInRequired,
  StatusMessage,
  useAuthStore,
  useTranslation,
} from '../../../shell/index.ts'
import { useGoBack } from '../use-go-back.ts'
import { booksOf, ChartPreview, SourceLink } from './chart-preview.tsx'
import { GreyCharts } from './grey-charts.tsx'
import { periodText } from './period.ts'
import { platformName } from './platform-names.ts'
import { NOTE, WholeBookRow } from './ranking-book-row.tsx'
import { useFailedCovers } from './ranking-covers.ts'
import { useChart, useCharts } from './use-charts.ts'

/** Which books lead the charts of their platforms, for authors who want to see how one is made. */
export function RankingsDiscovery() {
  const { t } = useTranslation()
  const isSignedIn = useAuthStore((auth) => auth.isAuthenticated)
  const { chart, snapshot } = useSearch({ from: '/references' })
  // Returned before either view is mounted, so their reads do not start while nobody is signed in.
  if (!isSignedIn) return <SignInRequired message={t('rankings.signIn')} cta={t('auth.login')} />
  // With only one of the two values the overview is shown, as a chart is read by its id and its
  // snapshot together.
  return chart && snapshot ? <OpenChart id={chart} snapshotId={snapshot} /> : <AllCharts />
}

function AllCharts() {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  // The market stays undefined until the author picks one, which is different from a picked 'all':
  // only the former falls back to the interface language.
  const { market: chosen, officialOnly = false, rankingUnavailable } = useSearch({ from: '/references' })
  const read = useCharts(officialOnly)
  // Until the first answer the list is empty, so the selector shows 'all' unless a market was
  // chosen. The empty notice below tests the read's own value and therefore does not appear during
  // loading.
  const charts = read.value ?? []
  // Whoever has not chosen begins with books in their language, if there are any.
  const market = chosen ?? (charts.some(({ language }) => language === lang) ? lang : 'all')
  // Charts in the interface language come first with -1, the others by their place in LANGUAGES
  // from 0 upwards. Sorting is stable, so charts of one language keep the order in which they
  // came.
  const rankOf = ({ language }: RankingChart) => (language === lang ? -1 : LANGUAGES.indexOf(language))
  // The filter makes a new array, and the sort works on that one. Sorting the read's value
  // directly would reorder data that belongs to the read.
  const shown = charts
    .filter(({ language }) => market === 'all' || language === market)
    .sort((one, other) => rankOf(one) - rankOf(other))
  return (
    <>
      <header className="flex flex-wrap items-center gap-x-5 gap-y-2">
        <div className="grow">
          <Heading level={3} accessibilityLevel={2}>
            {t('rankings.introTitle')}
          </Heading>
          <p className="text-(--color-text-secondary)">{t('rankings.introDescription')}</p>
        </div>
        <OfficialOnly />
        <Selector
          label={t('rankings.markets')}
          isLabelHidden
          width={148}
          value={market}
          options={[{ value: 'all', label: t('rankings.allMarkets') }, ...PROJECT_LANGUAGE_OPTIONS]}
          onChange={(language) =>
            void navigate({
              to: '/references',
              // Whatever is not a language is stored as 'all', so this choice too is kept in the
              // address. Replacing the history entry keeps the back button from stepping through
              // former choices.
              search: (before) => ({ ...before, market: isLanguage(language) ? language : 'all' }),
              replace: true,
            })
          }
        />
      </header>
      {rankingUnavailable && <StatusMessage className="mt-4">{t('rankings.unavailable')}</StatusMessage>}
      <ReadStates read={read} />
      <FailedCovers />
      {read.value && shown.length === 0 && (
        <p className="pt-6 text-(--color-text-secondary)">{t('rankings.empty')}</p>
      )}
      <div className="mt-4 grid grid-cols-[repeat(auto-fit,minmax(min(100%,320px),1fr))] gap-10 has-only-child:max-w-200">
        {shown.map((chart) => (
          <ChartPreview key={chart.id} chart={chart} officialOnly={officialOnly} />
        ))}
      </div>
    </>
  )
}

function OpenChart({ id, snapshotId }: { id: string; snapshotId: string }) {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const goBack = useGoBack()
  const { market, officialOnly = false } = useSearch({ from: '/references' })
  const read = useChart(id, snapshotId)
  const { value: chart, error } = read
  // Only a chart that was not found counts as gone. Other errors stay here and offer a retry, and
  // a chart that is already at hand is kept even if a later read fails. While this is true
  // ReadStates is left out, so no error flashes up before the page changes.
  const isGone = !chart && error !== undefined && describeIpcError(error).kind === 'notFound'
  useEffect(() => {
    if (isGone)
      void navigate({
        to: '/references',
        // Built anew with only the market taken over. Without chart and snapshot the overview
        // appears, with its notice. The entry is replaced, as going back to it would only lead
        // here again.
        search: ({ market: chosen }) => ({ view: 'rankings', market: chosen, rankingUnavailable: true }),
        replace: true,
      })
  }, [isGone, navigate])
  // Undefined until the chart has arrived, which keeps the notice about missing reports from
  // showing during loading.
  const books = chart && booksOf(chart, officialOnly)
  return (
    <div className="w-full max-w-200">
      <header className="flex items-center gap-2">
        <Button
          variant="ghost"
          isIconOnly
          icon={ArrowLeft}
          label={t('rankings.back')}
          onClick={() => goBack({ view: 'rankings', market })}
          className="-ms-2"
        />
        <div className="min-w-0 grow">
          {chart && (
            <>
              <Heading level={3} accessibilityLevel={2} lang={chart.language}>
                {chart.name}
              </Heading>
              <p className={NOTE}>
                {`${platformName(chart.platform, t)} · ${periodText(chart.period, lang)} · `}
                <SourceLink chart={chart} />
              </p>
            </>
          )}
        </div>
        <OfficialOnly />
      </header>
      {!isGone && <ReadStates read={read} isSingle />}
      <FailedCovers />
      {books?.length === 0 && <p className="pt-6 text-(--color-text-secondary)">{t('rankings.noReports')}</p>}
      <ol className="mt-3">
        {books?.map((entry) => (
          <WholeBookRow key={entry.bookId} entry={entry} language={chart!.language} />
        ))}
      </ol>
    </div>
  )
}

function OfficialOnly() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { officialOnly = false } = useSearch({ from: '/references' })
  return (
    <CheckboxInput
      label={t('rankings.officialOnly')}
      value={officialOnly}
      onChange={(isChosen) =>
        void navigate({
          to: '/references',
          // Unchecking removes the value from the address, and readers take its absence as false.
          // The history state is kept, so a chart opened from the list still carries cameFromList
          // after the filter changes.
          search: (before) => ({ ...before, officialOnly: isChosen || undefined }),
          state: true,
          replace: true,
        })
      }
    />
  )
}

/** What stands there before the first answer, and when none comes. */
function ReadStates({
  read: { value, error, isLoading, refresh },
  isSingle = false,
}: {
  read: Omit<Read<unknown>, 'patch'>
  isSingle?: boolean
}) {
  const { t } = useTranslation()
  // An error is shown even above older charts that are still drawn. During a retry it gives way,
  // and grey charts take its place if there is no value yet.
  if (error !== undefined && !isLoading) return <ErrorState retry={refresh}>{t('rankings.error')}</ErrorState>
  if (value !== undefined || !isLoading) return null
  return (
    <Delayed>
      <GreyCharts isSingle={isSingle} />
    </Delayed>
  )
}

function FailedCovers() {
  const { t } = useTranslation()
  // The store is shared by all charts, so the notice can also stem from a cover in another chart.
  // Retrying forgets the failures, and each cover is asked for again once its book is in sight.
  const { hasFailed, retry } = useFailedCovers()
  if (!hasFailed) return null
  return (
    <p className={NOTE}>
      {t('rankings.coversMissing')}{' '}
      <Button variant="link" size="sm" label={t('common.retry')} onClick={retry} />
    </p>
  )
}
