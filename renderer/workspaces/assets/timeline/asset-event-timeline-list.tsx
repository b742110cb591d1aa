/*
 * Shows the events of a novel in groups, ordered by chronology or by how the chapters reveal them,
 * with panels for eras and order constraints beside them. The timeline hook supplies groups and
 * the move operation; this component narrows the groups to the events the library currently shows
 * and keeps the state of a drag. Rows report back through one set of actions held in a ref.
 * Dragging and stepping both end in the same move call, which names the moved event and the one
 * whose place is wanted.
 */
import { CalendarDays } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import { Icon, SegmentedControl, SegmentedControlItem } from '../../../kit/index.ts'
import { cn, ErrorState, LoadingState, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { EventEraManager } from './event-era-manager.tsx'
import { EventOrderConstraintsPanel } from './event-order-constraints-panel.tsx'
import type { EventRowActions } from './event-row.tsx'
import { EventRows } from './event-rows.tsx'
import { type OrderBy, useTimeline } from './use-timeline.ts'

interface AssetEventTimelineListProps {
  project: ProjectRecord
  /** The events that the library shows. */
  assets: readonly AssetSummary[]
  /** All assets of the novel. */
  library: readonly AssetSummary[]
  /**
   * Never changed in place; a selection is reported as a new set.
   */
  selectedIds: ReadonlySet<string>
  activeAssetId: string | undefined
  onSelectionChange: (ids: ReadonlySet<string>) => void
  onRowClick: (assetId: string) => void
  onEdit: (assetId: string) => void
  /** An open editor beside the timeline has the page's first button. */
  onEditorOpenChange: (isOpen: boolean) => void
}

/** The events of a novel as they happened, or as its chapters tell them. */
export function AssetEventTimelineList({
  project: { id: projectId, language },
  assets,
  library,
  selectedIds,
  activeAssetId,
  onSelectionChange,
  onRowClick,
  onEdit,
  onEditorOpenChange,
}: AssetEventTimelineListProps) {
  const { t } = useTranslation()
  const [orderBy, setOrderBy] = useState<OrderBy>('chronology')
  const isChronology = orderBy === 'chronology'
  const { eras, groups, isRead, hasFailed, refresh, move, moveError } = useTimeline(projectId, orderBy)
  // Taken from the whole library, so that the constraints panel also knows events that the current
  // filter hides.
  const eventAssets = useMemo(() => library.filter(({ type }) => type === 'event'), [library])
  const shownIds = useMemo(() => new Set(assets.map(({ id }) => id)), [assets])
  // Groups left without a visible event disappear, heading included. The remaining ones keep their
  // order.
  const shown = groups
    .map((group) => ({ ...group, visible: group.events.filter(({ id }) => shownIds.has(id)) }))
    .filter(({ visible }) => visible.length > 0)
  // Compared with assets.length below: with 12 assets passed in and 9 of them found in the groups,
  // the list says that there are 3 more.
  const shownCount = shown.reduce((sum, { visible }) => sum + visible.length, 0)

  const [draggedId, setDraggedId] = useState<string>()
  // The event under the pointer that would accept the drop.
  const [targetId, setTargetId] = useState<string>()
  const endDrag = () => {
    setDraggedId(undefined)
    setTargetId(undefined)
  }
  // An event that changes its era meanwhile gets a new row, and the old one hears of no end. While something is dragged
  // the pointer is silent.
  useEffect(() => {
    // Listens only during a drag, so ordinary pointer movement costs nothing.
    if (draggedId === undefined) return undefined
    // The first pointermove after a drag shows that it is over, even if no dragend arrived. The
    // captured endDrag may be from an older render, which is harmless because it merely calls
    // state setters.
    window.addEventListener('pointermove', endDrag)
    return () => window.removeEventListener('pointermove', endDrag)
  }, [draggedId])

  const card = useRef<HTMLSpanElement>(null)
  // The visible events of the group that contains this one. An undefined or hidden id matches no
  // group and gives an empty list, so callers need no check of their own.
  const neighboursOf = (eventId: string | undefined) =>
    shown.find(({ visible }) => visible.some(({ id }) => id === eventId))?.visible ?? []
  // Built anew on each render, so that every action sees the current selection, groups and drag.
  const latest: EventRowActions = {
    select: ({ id }, isSelected) => {
      // The set belongs to the parent and is read-only, hence the copy.
      const ids = new Set(selectedIds)
      if (isSelected) ids.add(id)
      else ids.delete(id)
      onSelectionChange(ids)
    },
    open: ({ id }) => onRowClick(id),
    edit: ({ id }) => onEdit(id),
    startDrag: ({ id, name }, transfer) => {
      // The name must be in the card before setDragImage, because the browser takes its picture of
      // the element at that moment.
      card.current!.textContent = name
      // Places the pointer 16 pixels into the card and 22 down, half of the 44 that h-11 gives at
      // the default root size.
      transfer.setDragImage(card.current!, 16, 22)
      setDraggedId(id)
    },
    endDrag,
    // Only another event of the same era that is being dragged here, not any text that happens by.
    dragOver: ({ id }) => {
      // With nothing dragged, neighboursOf finds no group and the answer is false. An event can't
      // be dropped on itself either.
      const canDrop = id !== draggedId && neighboursOf(draggedId).some((other) => other.id === id)
      if (canDrop) setTargetId(id)
      return canDrop
    },
    drop: ({ id }) => {
      // Clearing the state first does not lose the id: the setters take effect with the next
      // render, while draggedId in this closure keeps its value for the move below. The assertion
      // there relies on a drop following an accepted dragOver.
      endDrag()
      void move(draggedId!, id)
    },
    step: ({ id }, places) => {
      const neighbours = neighboursOf(id)
      // Counts in visible events. Among a, b and c, stepping b by -1 reaches index 0 and moves it
      // to a; stepping a by -1 or c by 1 lands outside the list, gives undefined and moves
      // nothing.
      const neighbour = neighbours[neighbours.findIndex((other) => other.id === id) + places]
      if (neighbour) void move(id, neighbour.id)
    },
  }
  // The ref object stays the same across renders, so the rows can hold on to it and still reach
  // the newest actions. They have to read current when an event occurs, not store it earlier.
  const actions = useRef(latest)
  // Without a dependency list this runs after every commit, before the browser paints, so no
  // handler meets the actions of a previous render.
  useLayoutEffect(() => {
    actions.current = latest
  })
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // Brings the current row into view once the events have been read, since before that no rows
    // are drawn. Later changes of the active asset do not scroll, and 'nearest' leaves a row alone
    // that is already in view.
    if (isRead) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [isRead])

  return (
    <div className="grid min-h-full gap-x-12 gap-y-8 @min-[900px]:grid-cols-[minmax(0,1fr)_320px]">
      <section ref={list} aria-label={t('assets.timeline.title')} className="@container/timeline min-w-0">
        <div className="flex flex-wrap items-center gap-3 pt-1">
          <SegmentedControl
            size="sm"
            label={t('assets.timeline.title')}
            value={orderBy}
            onChange={(order) => setOrderBy(order === 'reveal' ? 'reveal' : 'chronology')}
          >
            <SegmentedControlItem value="chronology" label={t('assets.timeline.chronological')} />
            <SegmentedControlItem value="reveal" label={t('assets.timeline.narrativeReveal')} />
          </SegmentedControl>
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t(isChronology ? 'assets.timeline.description' : 'assets.timeline.revealDescription')}
          </p>
        </div>
        {hasFailed && <ErrorState retry={refresh}>{t('assets.timeline.loadFailed')}</ErrorState>}
        {moveError && (
          <StatusMessage tone="error" className="mt-3">
            {moveError}
          </StatusMessage>
        )}
        {!isRead && !hasFailed && <LoadingState>{t('assets.timeline.loading')}</LoadingState>}
        {isRead && shownCount === 0 && (
          <p className="grid justify-items-center gap-2 py-12 text-center text-(--color-text-secondary)">
            <Icon icon={CalendarDays} size="lg" />
            {t('assets.timeline.empty')}
          </p>
        )}
        {isRead && shownCount > 0 && shownCount < assets.length && (
          <p className="mt-3 text-(--color-text-secondary)">
            {t('assets.timeline.more', { count: assets.length - shownCount })}
          </p>
        )}
        {/* What follows the pointer must be drawn somewhere, but not where anybody sees it. */}
        <span
          ref={card}
          aria-hidden="true"
          className="manuscript fixed -start-[999px] top-0 h-11 max-w-80 truncate rounded-(--radius-container) border border-(--color-border) bg-(--color-background-popover) px-4 leading-[42px] font-semibold"
        />
        {(isRead ? shown : []).map(({ era, visible }) => {
          // During a drag, groups without the dragged event are dimmed, because dragOver refuses
          // them.
          const isClosed = draggedId !== undefined && !visible.some(({ id }) => id === draggedId)
          // Headings appear only in chronological order and once eras exist. Events without an era
          // then lose their line, but keep it when there are no eras at all. Moving waits until
          // the eras are known and is not offered in the order of telling.
          return (
            <section
              key={era?.id ?? ''}
              aria-label={era?.name ?? t('assets.timeline.eraUnassigned')}
              className={cn('mt-5 transition-opacity duration-(--duration-fast)', isClosed && 'opacity-45')}
            >
              {isChronology && eras.value && eras.value.length > 0 && (
                <h2
                  className={cn(
                    'ms-45 text-[17px]/6 font-semibold @max-[600px]/timeline:ms-10',
                    era && 'manuscript',
                  )}
                >
                  {era?.name ?? t('assets.timeline.eraUnassigned')}
                </h2>
              )}
              <EventRows
                events={visible}
                language={language}
                hasLine={!isChronology || era !== undefined || !eras.value?.length}
                isMovable={isChronology && eras.value !== undefined}
                selectedIds={selectedIds}
                activeId={activeAssetId}
                draggedId={draggedId}
                targetId={targetId}
                actions={actions}
              />
            </section>
          )
        })}
      </section>
      <div className="flex min-w-0 flex-col gap-8 border-(--color-border) @min-[900px]:border-s @min-[900px]:ps-6">
        <EventEraManager projectId={projectId} eras={eras} onOpenChange={onEditorOpenChange} />
        <EventOrderConstraintsPanel projectId={projectId} eventAssets={eventAssets} />
      </div>
    </div>
  )
}
