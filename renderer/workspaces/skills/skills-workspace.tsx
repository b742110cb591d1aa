/*
 * Joins the list of the user's skills and the market with a panel for the one that is open, and
 * hosts the dialogs that make and delete skills. It owns the selection, the view and the market
 * query, and passes them down with callbacks; the skills themselves come from useSkills and are
 * patched here only when one was just made. In a narrow container, list and panel take turns, so
 * choosing, going back and deleting also decide which of them shows.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { SkillDetail, SkillSummary } from '../../../shared/skills/index.ts'
import { TourHelpButton } from '../../guide/index.ts'
import { Button } from '../../kit/index.ts'
import {
  cn,
  ErrorState,
  PageHead,
  quillVane,
  requireSignedInAccount,
  Tabs,
  TabsList,
  TabsPanel,
  TOUR_TARGETS,
  useAction,
  useTranslation,
} from '../../shell/index.ts'
import { useSkills } from '../../skills/index.ts'
import { SkillDetailPanel } from './detail/skill-detail-panel.tsx'
import { hasSkillDraft, readOpenedSkill } from './detail/use-skill-draft.ts'
import { ListingPanel } from './market/listing-panel.tsx'
import { MarketList } from './market/market-list.tsx'
import { type MarketQuery, useListingUpdates } from './market/use-market.ts'
import { SkillEditorDialog } from './new-skill/skill-editor-dialog.tsx'
import { takeOutEarlierWish } from './new-skill/wish.ts'
import { SkillDeleteDialog } from './skill-delete-dialog.tsx'
import { inOrder, SkillList } from './skill-list.tsx'

/** What the assistant has been told to do from now on: a list, and beside it one skill to read or write. */
export function SkillsWorkspace() {
  const { t, lang } = useTranslation()
  const { value: skills, error, refresh, patch } = useSkills()
  const [openId, setOpenId] = useState<string>()
  // Undefined until somebody chooses or goes back; until then an unsaved draft decides which side
  // a narrow window shows. That is why isListAway uses ??, so that an explicit false still wins
  // over a draft.
  const [wantsSkill, setWantsSkill] = useState<boolean>()
  const [isCreating, setCreating] = useState(false)
  const [view, setView] = useState<'own' | 'market'>('own')
  const [query, setQuery] = useState<MarketQuery>({ search: '', language: lang, sort: 'downloads', page: 1 })
  const [listingId, setListingId] = useState<number>()
  // Skills that were withdrawn change, and every window says so.
  useListingUpdates()
  const [destroyed, setDestroyed] = useState<SkillSummary>()
  // Sends the opposite of the state in the row that was clicked, so it needs the skill as the list
  // shows it.
  const switching = useAction(
    ({ id, enabled }: SkillSummary) => quillVane.updateAgentSkill({ id, enabled: !enabled }),
    'settings.skills.toggleFailed',
  )

  const choose = (id: string) => {
    setView('own')
    setOpenId(id)
    setWantsSkill(true)
  }
  /** Also when the list can't be read again. */
  const showMade = (made: SkillDetail) => {
    // Takes out an entry with the same id before adding, so making b again in [b, a] gives [a, b]
    // and no id stands twice.
    patch((known) => [...known.filter(({ id }) => id !== made.id), made])
    choose(made.id)
  }
  // What its author is writing stays, even if the skill is gone.
  const isThere = openId !== undefined && (skills?.some(({ id }) => id === openId) || hasSkillDraft(openId))
  // While the skills are still loading, the selection is left alone. Once they are there, a
  // selection that is neither listed nor has a draft gives way to firstShown, or to nothing if
  // that finds none.
  const nextId = skills && !isThere ? firstShown(skills)?.id : openId
  // Setting state while rendering makes React render again at once, before the children see the
  // old id. The comparison ends this: firstShown gives the same id the second time.
  if (nextId !== openId) setOpenId(nextId)
  /** Where there is room for one of both, the list is there until a skill is chosen, or one is waiting to be saved. */
  const isListAway =
    view === 'market'
      ? listingId !== undefined
      : (wantsSkill ?? (openId !== undefined && hasSkillDraft(openId)))
  return (
    <div className="@container/skills h-full">
      <div className="grid h-full grid-cols-[312px_minmax(0,1fr)] @max-[760px]/skills:grid-cols-[minmax(0,1fr)]">
        <section
          aria-labelledby="skills-title"
          data-tour={TOUR_TARGETS.skillsPanel}
          className={cn(
            'min-h-0 overflow-y-auto ps-8 pt-10 pb-8 [scrollbar-width:none] @max-[760px]/skills:pe-4',
            isListAway && '@max-[760px]/skills:hidden',
          )}
        >
          <PageHead
            title={t('nav.skills')}
            titleId="skills-title"
            note={t('settings.skills.intro')}
            actions={
              <>
                <TourHelpButton tourId="skills" />
                <Button
                  icon={Plus}
                  data-tour={TOUR_TARGETS.skillsCreate}
                  label={t('settings.skills.create')}
                  onClick={() => {
                    if (!requireSignedInAccount()) return
                    // Must come before the dialog is mounted, so that its form finds the wish and
                    // the words already under separate keys.
                    takeOutEarlierWish()
                    setCreating(true)
                  }}
                />
              </>
            }
            className="pe-4"
          />
          <Tabs value={view} onChange={(next) => setView(next === 'market' ? 'market' : 'own')}>
            <TabsList
              aria-label={t('settings.skills.views')}
              className="-ms-3 mt-3"
              items={[
                { id: 'own', label: t('settings.skills.viewOwn') },
                {
                  id: 'market',
                  label: t('settings.skills.market.title'),
                  dataTour: TOUR_TARGETS.skillsMarketTab,
                },
              ]}
            />
            <TabsPanel value="own">
              {error !== undefined && !skills && (
                <ErrorState retry={refresh}>{t('settings.skills.loadFailed')}</ErrorState>
              )}
              {switching.error && (
                <div className="pt-3 pe-4">
                  <ErrorState>{switching.error}</ErrorState>
                </div>
              )}
              {skills && (
                <SkillList
                  skills={skills}
                  openId={openId}
                  onOpen={choose}
                  onSwitch={(skill) => {
                    // A failure is shown above the list through switching.error, so the promise is
                    // not awaited.
                    if (requireSignedInAccount()) void switching.run(skill)
                  }}
                />
              )}
            </TabsPanel>
            <TabsPanel value="market" data-tour={TOUR_TARGETS.skillsMarket}>
              <MarketList query={query} onQuery={setQuery} openId={listingId} onOpen={setListingId} />
            </TabsPanel>
          </Tabs>
        </section>
        {view === 'market' && listingId !== undefined && (
          <ListingPanel key={listingId} id={listingId} onBack={() => setListingId(undefined)} />
        )}
        {view === 'own' && openId !== undefined && (
          <SkillDetailPanel
            key={openId}
            id={openId}
            className={cn(!isListAway && '@max-[760px]/skills:hidden')}
            onBack={() => setWantsSkill(false)}
            onDestroy={setDestroyed}
            onGone={() => setOpenId(undefined)}
            onSavedAsNew={showMade}
          />
        )}
      </div>
      {isCreating && (
        <SkillEditorDialog
          onCreated={(made) => {
            setCreating(false)
            showMade(made)
          }}
          onCancel={() => setCreating(false)}
        />
      )}
      {destroyed && (
        <SkillDeleteDialog
          skill={destroyed}
          onDone={() => {
            setDestroyed(undefined)
            // A restored built-in skill still exists, so it stays open; after a deletion a narrow
            // window goes back to the list.
            if (destroyed.source !== 'built_in') setWantsSkill(false)
          }}
          onCancel={() => setDestroyed(undefined)}
        />
      )}
    </div>
  )
}

/** What its author has not finished, else a skill of their own, else any. */
function firstShown(skills: readonly SkillSummary[]): SkillSummary | undefined {
  // The opened skill that was stored comes first and need not be in the list, so words written in
  // a deleted skill can still be reached. An empty list with nothing stored gives undefined.
  const inList = inOrder(skills)
  return (
    readOpenedSkill() ??
    inList.find(({ id }) => hasSkillDraft(id)) ??
    inList.find(({ source }) => source === 'user') ??
    inList[0]
  )
}
