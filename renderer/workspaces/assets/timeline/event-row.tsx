/*
 * Draws one event of the timeline as a list row with its time, its name and summary, its
 * importance and the controls to select, move, open and edit it. The row holds no state of its
 * own: it is told whether it is selected, active, dragged or a drop target, and passes what the
 * user does to the functions in the actions ref. Dragging runs from startDrag through repeated
 * dragOver questions to drop and endDrag, while the arrow keys on the handle move an event without
 * a pointer.
 */
import { GripVertical, Pencil } from 'lucide-react'
import { type DragEvent, type KeyboardEvent, memo, type RefObject } from 'react'
import type { TimelineEvent } from '../../../../shared/story/index.ts'
import { Button, CheckboxInput, Icon } from '../../../kit/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { assetImportanceKeys } from '../../../story/index.ts'
import { AssetNameButton } from '../library/asset-name-button.tsx'

interface EventRowProps {
  event: TimelineEvent
  /** Of its novel. */
  language: string
  /** Whether a line ties it to its neighbours; events of no era follow nobody. */
  hasLine: boolean
  /**
   * Ticked by its checkbox, independently of isActive; either one keeps the handle and the
   * checkbox visible without hovering.
   */
  isSelected: boolean
  isActive: boolean
  /** Whether the order is the author's to change. */
  isMovable: boolean
  /**
   * This row is the one being dragged. It stays in its place, faded and outlined, until the order
   * changes.
   */
  isDragged: boolean
  /** On which side of it the dragged event would stand. */
  dropEdge: 'before' | 'after' | undefined
  /** Its place among the events of its era. */
  index: number
  /** A ref, so that while an event is dragged only the rows that it concerns are drawn anew. */
  actions: RefObject<EventRowActions>
}

/**
 * The row calls these through the ref at the moment of an event, never while drawing, so replacing
 * them in the ref needs no new render.
 */
export interface EventRowActions {
  select: (event: TimelineEvent, isSelected: boolean) => void
  open: (event: TimelineEvent) => void
  edit: (event: TimelineEvent) => void
  /**
   * Gets the DataTransfer because the browser lets its data and drag image be set only while the
   * drag is starting.
   */
  startDrag: (event: TimelineEvent, transfer: DataTransfer) => void
  /**
   * Called on the dragged row after a drop and also when the drag is given up, so it is the place
   * to clear whatever startDrag set.
   */
  endDrag: () => void
  /** Answers whether the dragged event may be dropped here. */
  dragOver: (event: TimelineEvent) => boolean
  drop: (event: TimelineEvent) => void
  /** One place up or down, by keys. */
  step: (event: TimelineEvent, places: 1 | -1) => void
}

/**
 * Keys that are not listed give undefined, and since neither 1 nor -1 is falsy, a simple truth
 * test tells them apart.
 */
const STEPS: Partial<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowDown: 1 }

/**
 * Redrawn only when a prop or the language context changes. The handlers must therefore read
 * actions.current when they run: functions taken out of it during a render could be outdated by
 * the time they are called.
 */
export const EventRow = memo(function EventRow({
  event,
  language,
  hasLine,
  isSelected,
  isActive,
  isMovable,
  isDragged,
  dropEdge,
  actions,
  index,
}: EventRowProps) {
  const { t } = useTranslation()
  // The time column shows occurredAtText as it was written; the number by which events are sorted
  // is not shown in the row. A chapter count of 0 is left out altogether.
  const { name, importance, coreSetting, chapterMentionCount, eventDetail } = event
  // Falls back on blank text, not just on missing text: a summary of spaces trims to nothing, so
  // the core setting is tried and then the placeholder.
  const summary = eventDetail.summary.trim() || coreSetting?.trim() || t('assets.timeline.noDescription')
  // The name goes along as plain text, which is what a text field would receive if the row were
  // dropped there.
  const start = (dragging: DragEvent) => {
    dragging.dataTransfer.effectAllowed = 'move'
    dragging.dataTransfer.setData('text/plain', name)
    actions.current.startDrag(event, dragging.dataTransfer)
  }
  // Serves both dragenter and dragover. Browsers refuse a drop unless the default is prevented, so
  // returning early is what makes a row no target. The drop effect has to match the 'move' that
  // was allowed at the start, or the drop would not take place.
  const allowDrop = (over: DragEvent) => {
    if (!actions.current.dragOver(event)) return
    over.preventDefault()
    over.dataTransfer.dropEffect = 'move'
  }
  // Sits on the handle alone, so arrow keys pressed elsewhere in the row keep their meaning. Other
  // keys return before the default is prevented, which leaves Tab and the like working, while the
  // arrows no longer scroll the page.
  const step = (press: KeyboardEvent) => {
    const places = STEPS[press.key]
    if (!places) return
    press.preventDefault()
    actions.current.step(event, places)
  }
  return (
    <li
      data-list-row={index}
      aria-current={isActive || undefined}
      draggable={isMovable}
      onDragStart={start}
      onDragEnd={() => actions.current.endDrag()}
      onDragEnter={allowDrop}
      onDragOver={allowDrop}
      onDrop={(dropped) => {
        // Asked once more, because the answer may have changed since the last dragover. Without a
        // yes, the drop is neither handled here nor passed on.
        if (!actions.current.dragOver(event)) return
        dropped.preventDefault()
        actions.current.drop(event)
      }}
      className={cn(
        'group relative grid min-h-13 grid-cols-[40px_108px_32px_minmax(0,1fr)_max-content_28px] items-center rounded-(--radius-element) focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover) aria-[current]:bg-(--color-accent-muted) @max-[600px]/timeline:grid-cols-[40px_0_32px_minmax(0,1fr)_28px]',
        isSelected && 'bg-(--color-overlay-hover)',
        isDragged &&
          'outline outline-1 -outline-offset-1 outline-(--color-border-emphasized) outline-dashed *:opacity-40',
        dropEdge &&
          'after:pointer-events-none after:absolute after:inset-x-0 after:ms-45 after:h-0.5 after:bg-(--color-accent)',
        dropEdge === 'before' && 'after:-top-px',
        dropEdge === 'after' && 'after:-bottom-px',
      )}
    >
      <span
        className={cn(
          'z-1 flex items-center gap-1 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
          (isSelected || isActive) && 'opacity-100',
        )}
      >
        {isMovable ? (
          <button
            type="button"
            aria-label={t('assets.timeline.move', { name })}
            onKeyDown={step}
            className="cursor-grab text-(--color-icon-secondary)"
          >
            <Icon icon={GripVertical} color="inherit" />
          </button>
        ) : (
          <span className="w-4" />
        )}
        <CheckboxInput
          size="sm"
          isLabelHidden
          label={t('assets.table.selectAsset', { name })}
          value={isSelected}
          onChange={(selected) => actions.current.select(event, selected)}
        />
      </span>
      <span
        className={cn(
          'line-clamp-2 text-end wrap-anywhere text-(--color-text-secondary) @max-[600px]/timeline:invisible',
          eventDetail.occurredAtText && 'manuscript',
        )}
      >
        {eventDetail.occurredAtText || t('assets.timeline.noTimeText')}
      </span>
      <span aria-hidden="true" className="relative self-stretch">
        {hasLine && (
          <span className="absolute inset-y-0 start-[15.5px] border-s border-(--color-border-emphasized) group-first:top-1/2 group-last:bottom-1/2" />
        )}
        <span
          className={cn(
            'absolute start-3 top-1/2 size-2 -translate-y-1/2 rounded-full bg-(--color-text-primary)',
            importance === 1 &&
              'border-[1.5px] border-(--color-text-primary) bg-(--color-background-surface)',
          )}
        />
      </span>
      <span className="min-w-0 py-1">
        <AssetNameButton name={name} language={language} onOpen={() => actions.current.open(event)} />
        <span className="line-clamp-2 text-(--color-text-secondary)">{summary}</span>
      </span>
      <span className="ps-3 pe-2 text-(length:--text-supporting-size) whitespace-nowrap text-(--color-text-secondary) tabular-nums @max-[600px]/timeline:hidden">
        {t(assetImportanceKeys[importance])}
        {chapterMentionCount > 0 &&
          ` · ${t('assets.timeline.relatedChapters', { count: chapterMentionCount })}`}
      </span>
      <span className="z-1 opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 group-aria-[current]:opacity-100">
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={Pencil}
          label={`${t('common.edit')} ${name}`}
          onClick={() => actions.current.edit(event)}
        />
      </span>
    </li>
  )
})
