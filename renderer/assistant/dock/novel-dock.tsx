import { BookOpen, PanelRightClose, X } from 'lucide-react'
import { Activity, useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { Button, Icon } from '../../kit/index.ts'
import { cn, ErrorBoundary, useTranslation } from '../../shell/index.ts'
import { artifactKind, artifactLabel, tabKey } from '../artifact-kinds.ts'
import { useNovelLanguage } from '../cards/novel-language.tsx'
import { useActivePlan } from '../plan/index.ts'
import { NovelBrowser } from './browser/novel-browser.tsx'
import { useDockStore, useDockTabs } from './tabs/dock-store.ts'
import type { DockTab } from './tabs/tabs.ts'
import { ArtifactTabBody } from './viewers/artifact-tab-body.tsx'
import type { PlanRef } from './viewers/plan-artifact.tsx'

interface NovelDockProps {
  sessionId: string
  /** The novel that the conversation is about. */
  projectId: string | undefined
}

/** What lies open beside the conversation: a strip of tabs, and the page of the one in front. */
export function NovelDock({ sessionId, projectId }: NovelDockProps) {
  const { t } = useTranslation()
  const { tabs, activeTabId } = useDockTabs(sessionId)
  const { openArtifactTab, closeArtifactTab } = useDockStore()
  const active = tabs.find(({ id }) => id === activeTabId)
  const dock = useRef<HTMLElement>(null)
  const openChapter = useCallback(
    (chapterId: string, title: string) =>
      turnPage(dock.current, () =>
        openArtifactTab(sessionId, { kind: 'chapter', id: chapterId, projectId, title }),
      ),
    [openArtifactTab, sessionId, projectId],
  )
  const close = (id: string) => turnPage(dock.current, () => closeArtifactTab(sessionId, id))
  useNewPlanInFront(sessionId)
  return (
    <aside ref={dock} aria-label={t('ai.assistant.dock.title')} className="flex h-full min-h-0 flex-col">
      <TabStrip
        sessionId={sessionId}
        tabs={tabs}
        activeTabId={activeTabId}
        hasNovel={Boolean(projectId)}
        onClose={close}
      />
      {projectId && (
        // Behind a tab it keeps its place and its closed volumes, and asks for nothing.
        <Activity mode={active ? 'hidden' : 'visible'}>
          <NovelBrowser key={projectId} projectId={projectId} onOpenChapter={openChapter} />
        </Activity>
      )}
      {active && (
        <ErrorBoundary
          resetKey={active}
          fallback={<p className="p-6">{t('ai.assistant.artifact.unreadable')}</p>}
        >
          <ArtifactTabBody
            key={active.id}
            artifact={active.ref}
            sessionId={sessionId}
            onClose={() => close(active.id)}
          />
        </ErrorBoundary>
      )}
    </aside>
  )
}

/** What the author has used goes with its page: the next one takes the keyboard. */
function turnPage(dock: HTMLElement | null, change: () => void): void {
  flushSync(change)
  const pages = dock?.querySelectorAll<HTMLElement>('[role="region"], [data-list-row] [tabindex="0"]') ?? []
  const shown = [...pages].find((page) => page.checkVisibility())
  shown?.focus({ preventScroll: true })
}

interface TabStripProps {
  sessionId: string
  tabs: readonly DockTab[]
  activeTabId: string | null
  hasNovel: boolean
  onClose: (id: string) => void
}

/** Its tabs stand on the sheet like index tabs. */
function TabStrip({ sessionId, tabs, activeTabId, hasNovel, onClose }: TabStripProps) {
  const { t } = useTranslation()
  const { focusArtifactTab, setDockCollapsed } = useDockStore()
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
  const names = tabs.map(({ ref }) => `${ref.kind} ${artifactLabel(ref, t)}`)
  return (
    <nav
      aria-label={t('ai.assistant.dock.tabs')}
      className="flex h-12 shrink-0 items-center gap-0.5 bg-(--color-background-body) ps-4.5 pe-2 shadow-[inset_0_-1px_var(--color-border)]"
    >
      {hasNovel && (
        <Button
          {...button}
          icon={BookOpen}
          label={t('ai.assistant.dock.novelTab')}
          aria-current={activeTabId === null || undefined}
          onClick={() => focusArtifactTab(sessionId, null)}
        />
      )}
      <ul className="flex min-w-0 grow self-end overflow-x-auto [scrollbar-width:none]">
        {tabs.map((tab, index) => (
          <StripTab
            key={tab.id}
            sessionId={sessionId}
            tab={tab}
            number={names.slice(0, index + 1).filter((name) => name === names[index]).length}
            isActive={tab.id === activeTabId}
            onClose={onClose}
          />
        ))}
      </ul>
      <Button
        {...button}
        icon={PanelRightClose}
        label={t('ai.assistant.dock.collapse')}
        onClick={() => setDockCollapsed(true)}
      />
    </nav>
  )
}

interface StripTabProps {
  sessionId: string
  tab: DockTab
  /** Among those of its kind and name, such as the versions of one chapter that were written twice. */
  number: number
  isActive: boolean
  onClose: (id: string) => void
}

function StripTab({ sessionId, tab: { id, ref }, number, isActive, onClose }: StripTabProps) {
  const { t } = useTranslation()
  const item = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (isActive) item.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  const language = useNovelLanguage()
  const focusArtifactTab = useDockStore((dock) => dock.focusArtifactTab)
  const name = artifactLabel(ref, t)
  const label = number > 1 ? `${name} (${number})` : name
  const isAuthors = Boolean(ref.title)
  return (
    <li
      ref={item}
      className={cn(
        'group/tab relative h-10 min-w-10 shrink rounded-t-(--radius-element) border border-b-0 border-transparent text-(--color-text-secondary)',
        isActive &&
          'min-w-24 shrink-[0.3] border-(--color-border) bg-(--color-background-surface) text-(--color-text-primary)',
      )}
    >
      <button
        type="button"
        aria-current={isActive || undefined}
        // Of many tabs only the signs are left: a name without room goes to a second line, which nobody sees.
        title={label}
        onClick={() => focusArtifactTab(sessionId, id)}
        className="flex h-full w-full max-w-37 min-w-0 group-only/tab:max-w-none flex-wrap gap-x-1.5 overflow-hidden rounded-t-(--radius-element) px-2.5 pb-2 -outline-offset-2"
      >
        <span className="flex h-8 items-center">
          <Icon icon={artifactKind(ref)!.icon(ref)} size="sm" color={isActive ? 'accent' : 'secondary'} />
        </span>
        <span
          lang={isAuthors ? language : undefined}
          className={cn('min-w-8 flex-1 truncate text-start', isAuthors && 'manuscript', 'leading-8')}
        >
          {name}
        </span>
        {number > 1 && <span className="leading-8">({number})</span>}
      </button>
      {/* On a tab of which only the sign is left, it would take the clicks that are meant for the tab. */}
      <div className="@container pointer-events-none absolute inset-0">
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={X}
          label={`${t('ai.assistant.artifact.close')}: ${label}`}
          onClick={() => onClose(id)}
          className={cn(
            'absolute end-0.5 top-1.5 size-5 bg-(--color-background-body) opacity-0 focus-visible:opacity-100 @min-[72px]:pointer-events-auto @min-[72px]:group-focus-within/tab:opacity-100 @min-[72px]:group-hover/tab:opacity-100',
            isActive && 'bg-(--color-background-surface)',
          )}
        />
      </div>
    </li>
  )
}

/** Once for each plan, whatever window or conversation it is looked at from. */
const shownPlans = new Set<string>()

/**
 * A plan that has just been made opens by itself. While the author looks at something else it stays behind that, in the tab
 * that an earlier one may have.
 */
function useNewPlanInFront(sessionId: string): void {
  const { projection, arrival } = useActivePlan(sessionId)
  const { tabs, activeTabId } = useDockTabs(sessionId)
  const { openArtifactTab, focusArtifactTab } = useDockStore.getState()
  const batchId = projection?.batchId === arrival ? arrival : null
  useEffect(() => {
    if (batchId === null || shownPlans.has(batchId)) return
    shownPlans.add(batchId)
    const plan: PlanRef = { kind: 'plan', id: sessionId, batchId }
    const id = tabKey(plan)
    const isElsewhere = activeTabId !== null && activeTabId !== id
    if (isElsewhere && !tabs.some((tab) => tab.id === id)) return
    openArtifactTab(sessionId, plan)
    if (isElsewhere) focusArtifactTab(sessionId, activeTabId)
  }, [batchId, tabs, activeTabId, sessionId, openArtifactTab, focusArtifactTab])
}
