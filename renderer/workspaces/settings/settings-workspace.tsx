/*
 * Puts the settings page together. The URL names the tab and local state holds the query: a blank
 * query shows the tabs, any other shows the matching sections of all tabs. Both paths start from
 * the sections the current sign-in state allows and end in the same list component, which waits
 * for the lazy views and wraps sections with preferences in their feedback.
 */
import { useNavigate, useSearch } from '@tanstack/react-router'
import { type ReactNode, useRef, useState } from 'react'
import { Kbd } from '../../kit/index.ts'
import {
  cn,
  effectiveBinding,
  PageFrame,
  SceneTransition,
  SearchInput,
  Tabs,
  TabsList,
  TabsPanel,
  useAppPreferencesStore,
  useAuthStore,
  useCommandHandler,
  useSettledViews,
  useTranslation,
} from '../../shell/index.ts'
import { AccountTabGate } from './account/account-tab-gate.tsx'
import { SettingsGroup } from './layout/settings-group.tsx'
import { PreferenceFeedback } from './preference-feedback.tsx'
import {
  carryQueryAcrossLanguage,
  filterSettingsSections,
  focusSettingsSearch,
  groupSettingsHitsByTab,
  tabLabelKey,
} from './search.ts'
import { SETTINGS_SECTIONS, type SettingsSection } from './sections.ts'
import { normalizeSettingsTab, SETTINGS_TABS, type SettingsTabId } from './tabs.ts'

/** All settings of the application: tab by tab, or those that a search finds, with their controls at hand. */
export function SettingsWorkspace() {
  const { t, lang } = useTranslation()
  // The tab lives in the URL, which can hold anything, so it is normalized before use.
  const tab = normalizeSettingsTab(useSearch({ from: '/settings' }).tab)
  // The query is stored with the language it was typed in, so a later render can tell that the
  // language has changed.
  const [typed, setTyped] = useState({ query: '', lang })
  // Already empty in the very render in which the language changes. The state update below makes
  // React render again at once, and its condition then no longer holds, so it cannot loop.
  const query = carryQueryAcrossLanguage(typed.query, typed.lang, lang)
  // For good: it must not come back with the language that it was typed in.
  if (typed.lang !== lang) setTyped({ query, lang })
  const searchInput = useRef<HTMLInputElement>(null)
  // Follows the user's own key bindings. A null means there is no key to show, so the hint is left
  // out.
  const searchKey = useAppPreferencesStore(({ preferences }) =>
    effectiveBinding('settings.focusSearch', preferences.keymapOverrides),
  )
  useCommandHandler('settings.focusSearch', () => focusSettingsSearch(searchInput.current))

  return (
    <PageFrame
      title={t('settings.title')}
      actions={
        <SearchInput
          inputRef={searchInput}
          label={t('settings.search.label')}
          placeholder={t('settings.search.label')}
          wrapClassName="w-60"
          value={query}
          onChange={(next) => setTyped({ query: next, lang })}
          onClear={() => setTyped({ query: '', lang })}
          endContent={query === '' && searchKey !== null && <Kbd keys={searchKey} />}
        />
      }
    >
      {query.trim() === '' ? <TabbedSections tab={tab} /> : <SearchResults query={query} />}
    </PageFrame>
  )
}

/** What of the tab needs the account stands behind its gate, also where a search has found it. */
function Gated({ tab, children }: { tab: SettingsTabId; children: ReactNode }) {
  return tab === 'account' ? <AccountTabGate>{children}</AccountTabGate> : children
}

function useShownSections(): readonly SettingsSection[] {
  const isAuthenticated = useAuthStore((auth) => auth.isAuthenticated)
  // An entry without needsAccount passes either way. Since the search uses this list too, a
  // signed-out user cannot find what the tabs hide.
  return SETTINGS_SECTIONS.filter(({ needsAccount }) => isAuthenticated || !needsAccount)
}

function TabbedSections({ tab }: { tab: SettingsTabId }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const shown = useShownSections()
  const sections = (
    <SceneTransition transitionKey={tab}>
      <Gated tab={tab}>
        <Sections sections={shown.filter((section) => section.tab === tab)} />
      </Gated>
    </SceneTransition>
  )
  // One tab alone offers no choice.
  if (SETTINGS_TABS.length < 2) return sections
  // Switching tabs replaces the history entry, so Back leaves the settings instead of walking
  // through the tabs visited.
  return (
    <Tabs
      value={tab}
      onChange={(id) =>
        void navigate({ to: '/settings', search: { tab: normalizeSettingsTab(id) }, replace: true })
      }
    >
      {/* The words of the first tab stand under those of the title. */}
      <div className="-mt-3 border-b border-(--color-border)">
        <TabsList
          className="-ms-3"
          items={SETTINGS_TABS.map(({ id, labelKey }) => ({ id, label: t(labelKey) }))}
        />
      </div>
      <TabsPanel value={tab}>{sections}</TabsPanel>
    </Tabs>
  )
}

function SearchResults({ query }: { query: string }) {
  const { t } = useTranslation()
  // Filtering keeps the order of the catalogue, so hits of one tab are neighbours and form one
  // group. Out of order, a tab could appear twice and its key would no longer be unique.
  const groups = groupSettingsHitsByTab(filterSettingsSections(useShownSections(), query, t))
  if (groups.length === 0) {
    return (
      <p role="status" className="text-(--color-text-secondary)">
        {t('settings.search.empty', { query: query.trim() })}
      </p>
    )
  }
  return groups.map(({ tab, hits }) => (
    <div key={tab} className="flex flex-col gap-4">
      <p className="text-(--color-text-secondary)">{t(tabLabelKey(tab))}</p>
      <Gated tab={tab}>
        <Sections sections={hits} />
      </Gated>
    </div>
  ))
}

function Sections({ sections }: { sections: readonly SettingsSection[] }) {
  const { t } = useTranslation()
  // Collects the controls and the heading actions of all sections given, so the list appears in
  // one piece and does not jump as single views arrive.
  const areSettled = useSettledViews(
    sections.flatMap(({ Controls, Actions }) => (Actions ? [Controls, Actions] : [Controls])),
  )
  if (!areSettled) return null
  // The gap between sections is 8, and a margin of -8 cancels it where a self-titled section
  // follows another. The first section has no predecessor and keeps its place.
  return (
    <div className="flex flex-col gap-8">
      {sections.map(
        ({ id, labelKey, descriptionKey, isSelfTitled, preferences, Controls, Actions }, place) => (
          <SettingsGroup
            key={id}
            id={id}
            // Rows without headings are one list.
            className={cn(isSelfTitled && sections[place - 1]?.isSelfTitled && '-mt-8')}
            title={t(labelKey)}
            description={descriptionKey && t(descriptionKey)}
            hideHeading={isSelfTitled}
            actions={Actions && <Actions />}
          >
            {preferences ? (
              <PreferenceFeedback fields={preferences}>
                <Controls />
              </PreferenceFeedback>
            ) : (
              <Controls />
            )}
          </SettingsGroup>
        ),
      )}
    </div>
  )
}
