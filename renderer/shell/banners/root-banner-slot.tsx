/*
 * Gathers the active notices from their stores into one list of events at each render, has
 * order.ts choose which one is open, and draws the others as buttons with their names. The notices
 * themselves stay in their stores; the slot's own state holds just what the author has opened or
 * collapsed and the order of arrival. The words of a closed chapter come from elsewhere: the slot
 * offers an element, and ChapterClosureBanner fills it through a portal.
 */
import { useRouter } from '@tanstack/react-router'
import { ChevronUp } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { isResetWarning, ResetStartupNotice, useResetNoticeStore } from '../device/reset-notice.tsx'
import { useTranslation } from '../i18n/use-translation.ts'
import { useAppStore } from '../stores/app-store.ts'
import { useSyncHealthObserver } from '../sync/sync-health-store.ts'
import { SyncStatusBanner, useSyncNotice } from '../sync/sync-status-banner.tsx'
import { NoticeCard } from './notice-card.tsx'
import { arrangeBanners, NO_CHOICES, reconcileBanners, type RootBannerEvent } from './order.ts'
import { useRaisedBannerStore } from './raised-banner.tsx'
import { SkillTakedownNotice, useSkillTakedowns } from './skill-takedown-notice.tsx'

/** What only tells of something, and how it ends. */
const ENDINGS: Partial<Record<RootBannerEvent['id'], () => void>> = {
  'reset-notice': () => useResetNoticeStore.getState().dismiss(),
  'skill-takedown': () => useAppStore.getState().dismissSkillTakedown(),
  'missing-cover': () => useAppStore.getState().tellCoverMissing(false),
}
const READ_MS = 10_000

/** Whoever has had it before their eyes, and turns to another page, has read it. */
function useEndOnceRead(id: RootBannerEvent['id'] | undefined): void {
  const router = useRouter()
  useEffect(() => {
    // Undefined while nothing is open, and for 'sync' and 'chapter-closure', which have no entry
    // in ENDINGS: turning a page doesn't end those.
    const end = id && ENDINGS[id]
    if (!end) return undefined
    // Counts from when this banner became the open one, so collapsing it and opening it again
    // starts anew. Open for 9 s, it survives a change of page; from 10 s on, the change ends it.
    const shownAt = Date.now()
    return router.subscribe('onBeforeNavigate', ({ pathChanged }) => {
      if (pathChanged && Date.now() - shownAt >= READ_MS) end()
    })
  }, [id, router])
}

/**
 * Stands outside the component so that the ref stays the same function: React would otherwise call
 * it with null and the element again at each render, and the portal would lose its place. Null
 * also comes when the banner is collapsed, and then its words are not drawn.
 */
const showRaisedBanner = (place: HTMLElement | null) => useRaisedBannerStore.setState({ place })

/** Above the page, in one line: what concerns the whole program, one at a time. */
export function RootBannerSlot() {
  const { t } = useTranslation()
  useSyncHealthObserver()
  const sync = useSyncNotice()
  const { notice: reset, load } = useResetNoticeStore()
  useEffect(() => void load(), [load])
  useSkillTakedowns()
  const takedown = useAppStore((app) => app.skillTakedownNotice)
  const isCoverMissing = useAppStore((app) => app.isCoverMissing)
  const isChapterGone = useRaisedBannerStore((banner) => banner.isRaised)

  // The order of these pushes counts only between banners that appear in the same render; later
  // ones go behind those already known.
  const events: RootBannerEvent[] = []
  if (sync) {
    const priority =
      sync.kind === 'blocked' ? 'blocking' : sync.kind === 'pictureWithoutRoom' ? 'action' : 'info'
    events.push({ id: 'sync', priority, labelKey: 'settings.cloudSync' })
  }
  if (takedown) {
    events.push({
      id: 'skill-takedown',
      priority: 'action',
      labelKey: 'notifications.banner.skillTakedown',
    })
  }
  if (isCoverMissing) events.push({ id: 'missing-cover', priority: 'action', labelKey: 'media.cover' })
  if (isChapterGone) {
    events.push({
      id: 'chapter-closure',
      priority: 'writing',
      labelKey: 'notifications.banner.chapterClosure',
    })
  }
  if (reset) {
    const priority = isResetWarning(reset) ? 'blocking' : 'info'
    events.push({ id: 'reset-notice', priority, labelKey: 'settings.dataReset.title' })
  }
  const [known, setChoices] = useState(NO_CHOICES)
  const choices = reconcileBanners(known, events)
  // Setting state while rendering makes React render again at once. That ends, because
  // reconcileBanners returns the same object when nothing has changed. It stands before the early
  // return so that choices are forgotten when the last banner goes, too.
  if (choices !== known) setChoices(choices)
  // Takes the reconciled choices, since an id missing from the order would rank too early. With a
  // takedown known first and a blocking reset second, the ranks are 2 * 2 + 0 = 4 and 1 * 2 + 1 =
  // 3, so the reset opens.
  const { expanded, compact } = arrangeBanners(events, choices)
  useEndOnceRead(expanded?.id)
  // Must stay below the last hook, as React needs the same hooks at each render.
  if (events.length === 0) return null

  const expand = (id: RootBannerEvent['id']) =>
    setChoices({ ...choices, opened: id, collapsed: choices.collapsed.filter((other) => other !== id) })
  // Clears `opened` as well, because arrangeBanners looks at it before `collapsed`. The next
  // banner in rank that isn't collapsed opens by itself; when none is left, all stand as buttons.
  const collapse = (id: RootBannerEvent['id']) =>
    setChoices({ ...choices, opened: undefined, collapsed: [...choices.collapsed, id] })
  return (
    <div className="flex min-w-0 items-start gap-2 *:pointer-events-auto">
      {expanded?.id === 'sync' && sync && (
        <SyncStatusBanner notice={sync} onCollapse={() => collapse('sync')} />
      )}
      {expanded?.id === 'skill-takedown' && takedown && <SkillTakedownNotice takedown={takedown} />}
      {expanded?.id === 'chapter-closure' && (
        <div className="flex min-h-8 min-w-0 items-center gap-2 rounded-(--radius-container) bg-(--color-background-popover) py-0.5 ps-3 pe-1 shadow-(--shadow-med) ring-1 ring-(--mark-finding)">
          <div ref={showRaisedBanner} className="min-w-0 grow" />
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={ChevronUp}
            label={t('sync.collapse')}
            onClick={() => collapse('chapter-closure')}
          />
        </div>
      )}
      {expanded?.id === 'missing-cover' && (
        <NoticeCard
          isWarning
          onClose={() => useAppStore.getState().tellCoverMissing(false)}
          className="shadow-(--shadow-med)"
        >
          {t('media.novelWithoutCover', { menu: t('novel.hero.editInfo') })}
        </NoticeCard>
      )}
      {expanded?.id === 'reset-notice' && <ResetStartupNotice className="max-w-140 shadow-(--shadow-med)" />}
      {compact.length > 0 && (
        <div
          role="group"
          aria-label={t('notifications.banner.moreLabel')}
          className="flex min-h-8 shrink-0 items-center gap-1 rounded-(--radius-container) bg-(--color-background-popover) px-1 shadow-(--shadow-med)"
        >
          {expanded && (
            <span className="ps-2 text-(--color-text-secondary)">
              {t('notifications.banner.more', { count: compact.length })}
            </span>
          )}
          {compact.map(({ id, labelKey, priority }) => (
            <Button
              key={id}
              variant="ghost"
              size="sm"
              icon={priority === 'info' ? undefined : 'warning'}
              label={t('notifications.banner.expand', { name: t(labelKey) })}
              onClick={() => expand(id)}
            >
              {t(labelKey)}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
