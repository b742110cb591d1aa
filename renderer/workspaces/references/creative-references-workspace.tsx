/*
 * Chooses what "/references" shows from the search parameters of the address. A research page, a
 * report or a template takes the whole page; with none of them the tabs are shown. Opening, going
 * back and changing tabs are navigations, so the address holds the state and this component keeps
 * none of its own.
 */
import { useNavigate, useRouter, useSearch } from '@tanstack/react-router'
import { lateView, PageFrame, Tabs, TabsList, TabsPanel, useTranslation } from '../../shell/index.ts'
import { OfficialTemplate } from './official/official-template.tsx'
import { useHasCharts } from './rankings/use-charts.ts'
import { parseReferencesSearch } from './search.ts'
import { TemplatePage } from './templates/template-page.tsx'
import { useGoBack } from './use-go-back.ts'
import { VIEWS } from './views.ts'

/**
 * The module is imported dynamically, so its code stays out of the first load of this page.
 */
const DeconstructionReportPage = lateView(
  async () => (await import('./report/deconstruction-report.tsx')).DeconstructionReportPage,
)

const OfficialResearchPage = lateView(
  async () => (await import('./official/official-research-page.tsx')).OfficialResearchPage,
)

/**
 * Going back is decided when the report calls for it, not when it was rendered. The location is
 * read from the router at that moment, and if it no longer shows this report, nothing is
 * navigated.
 */
function OpenReport({ id }: { id: string }) {
  const router = useRouter()
  const goBack = useGoBack()
  return (
    <DeconstructionReportPage
      id={id}
      onBack={() => {
        // Deleting a report ends its run first. Its author may be somewhere else by then.
        const { pathname, search } = router.state.location
        if (pathname === '/references' && parseReferencesSearch(search).report === id)
          goBack({ view: 'library' })
      }}
    />
  )
}

/** The page at "/references": what authors learn from before they write, and what they have made of it. */
export function CreativeReferencesWorkspace() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { view, template, templateOrigin, report, official, book } = useSearch({ from: '/references' })
  // The new search has no templateOrigin, so the address leads to TemplatePage and not to
  // OfficialTemplate.
  const openTemplate = (id: string) =>
    void navigate({ to: '/references', search: { view: 'templates', template: id } })
  const goBack = useGoBack()
  const hasCharts = useHasCharts(view === 'rankings')
  // The order of these checks is the order of precedence. An official id without a book falls
  // through to the next ones. Each page has its id as key, so another id mounts it afresh instead
  // of carrying over its state.
  if (official && book)
    return (
      <OfficialResearchPage
        key={official}
        bookId={book}
        pairId={official}
        onBack={() => goBack({ view: 'library' })}
        onTemplate={openTemplate}
      />
    )
  if (report) return <OpenReport key={report} id={report} />
  // Must stand before the check for template alone, which would also match here.
  if (template && templateOrigin)
    return (
      <OfficialTemplate
        key={template}
        id={template}
        onBack={() => goBack({ view: 'templates', templateOrigin })}
        onCopied={openTemplate}
      />
    )
  if (template) return <TemplatePage key={template} id={template} />

  const views = hasCharts ? VIEWS : VIEWS.filter(({ id }) => id !== 'rankings')
  // An address that names an unknown view, or the rankings while there are no charts, falls back
  // to the first view.
  const open = views.find(({ id }) => id === view) ?? VIEWS[0]
  return (
    <PageFrame title={t('nav.references')} actions={open.Create && <open.Create />} className="gap-3">
      <Tabs
        value={open.id}
        onChange={(id) =>
          void navigate({ to: '/references', search: { view: VIEWS.find((known) => known.id === id)?.id } })
        }
      >
        <TabsList
          aria-label={t('nav.references')}
          items={views.map(({ id, labelKey }) => ({ id, label: t(labelKey) }))}
          className="-ms-3 shadow-[inset_12px_0_0_var(--color-background-surface),inset_0_-1px_var(--color-border)]"
        />
        {views.map(({ id, List }) => (
          <TabsPanel key={id} value={id} className="mt-4">
            <List />
          </TabsPanel>
        ))}
      </Tabs>
    </PageFrame>
  )
}
