/*
 * Draws the events of one era as a list that stays light however long it is. useWindowedRows cuts
 * the index range into parts: drawn parts become rows, and each of the others becomes one empty
 * item with the height of its rows, which keeps the scroll length.
 */
import type { ComponentProps } from 'react'
import type { TimelineEvent } from '../../../../shared/story/index.ts'
import { useWindowedRows } from '../../../kit/index.ts'
import { EventRow } from './event-row.tsx'

interface EventRowsProps extends Pick<
  ComponentProps<typeof EventRow>,
  'language' | 'hasLine' | 'isMovable' | 'actions'
> {
  events: readonly TimelineEvent[]
  selectedIds: ReadonlySet<string>
  activeId: string | undefined
  draggedId: string | undefined
  targetId: string | undefined
}

const ROW_HEIGHT = 52

/** Of the events of one era those that can be seen, the one whose details are open, and the one on its way. */
export function EventRows({ events, selectedIds, activeId, draggedId, targetId, ...row }: EventRowsProps) {
  // Is -1 while none of these events is dragged. The index also settles the drop edge: row 2 over
  // row 5 marks 'after', row 5 over row 2 marks 'before'.
  const draggedIndex = events.findIndex(({ id }) => id === draggedId)
  const { listRef, parts, heightOf } = useWindowedRows<HTMLOListElement>({
    count: events.length,
    rowHeight: ROW_HEIGHT,
    keep: [draggedIndex, events.findIndex(({ id }) => id === activeId)],
  })
  // The index counts from the start of the era, not of the part, since it is compared with
  // draggedIndex.
  const renderRow = (event: TimelineEvent, index: number) => (
    <EventRow
      key={event.id}
      {...row}
      index={index}
      event={event}
      isSelected={selectedIds.has(event.id)}
      isActive={event.id === activeId}
      isDragged={event.id === draggedId}
      dropEdge={event.id !== targetId ? undefined : draggedIndex < index ? 'after' : 'before'}
    />
  )
  return (
    <ol ref={listRef}>
      {parts.flatMap(({ from, to, isDrawn }) =>
        isDrawn ? (
          events.slice(from, to).map((event, offset) => renderRow(event, from + offset))
        ) : (
          <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
        ),
      )}
    </ol>
  )
}
