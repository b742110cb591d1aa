/*
 * Keeps track of the row that has the focus and turns key presses into moves between rows or
 * between the buttons of one row. Rows are found in the DOM by their `data-list-row` index, which
 * must match the index in `rows`.
 */
import { type FocusEvent, type KeyboardEvent, type RefObject, useState } from 'react'
import { flushSync } from 'react-dom'
import { isImeKeyEvent } from '../../kit/index.ts'
import type { TreeRow } from './tree-rows.ts'

interface RowKeysOptions {
  listRef: RefObject<HTMLUListElement | null>
  rows: readonly TreeRow<unknown, unknown>[]
  selectedRow: number
  onToggleVolume: (volumeId: string) => void
}

/**
 * For the Tab key the list is one stop, at the row where the author is, else at the chosen one. Arrow keys, Home
 * and End lead through the rows; to the right lies what can be done with one.
 */
export function useRowKeys({ listRef, rows, selectedRow, onToggleVolume }: RowKeysOptions) {
  const [visitedId, setVisitedId] = useState<string>()
  // Remembered by id, not index, so the stop stays with its row when rows above it open or close.
  // A row that is gone gives -1, and the chosen row takes over.
  const visitedRow = rows.findIndex(({ id }) => id === visitedId)
  const tabStop = visitedRow >= 0 ? visitedRow : selectedRow >= 0 ? selectedRow : 0

  const buttonsOf = (index: number) => [
    ...(listRef.current?.querySelectorAll<HTMLElement>(`[data-list-row="${index}"] button`) ?? []),
  ]
  // The state must be drawn before the focus moves, since the target row may not be in the DOM
  // until it is the tab stop.
  const goTo = (index: number) => {
    // A long list draws only what can be seen, and this one.
    flushSync(() => setVisitedId(rows[index]?.id))
    buttonsOf(index)[0]?.focus()
  }
  // Steps over "empty" rows, which can't be visited, and gives undefined past either end, so the
  // focus stays.
  const findRow = (from: number, step: 1 | -1) => {
    let index = from
    while (rows[index]?.kind === 'empty') index += step
    return rows[index] ? index : undefined
  }
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.defaultPrevented || isImeKeyEvent(event)) return
    if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return
    const index = rowIndexOf(event.target)
    const row = rows[index]
    const [main, end] = buttonsOf(index)
    // Outside the rows the index is NaN and there is no row. Keys on anything but a row's first
    // two buttons are left alone.
    if (!row || (event.target !== main && event.target !== end)) return
    const isAtEnd = event.target === end
    const isOpenVolume = row.kind === 'volume' && row.isOpen
    const moves: Record<string, () => number | undefined | void> = {
      ArrowDown: () => findRow(index + 1, 1),
      ArrowUp: () => findRow(index - 1, -1),
      Home: () => findRow(0, 1),
      End: () => findRow(rows.length - 1, -1),
      ArrowRight: () => (row.kind === 'volume' && !row.isOpen ? onToggleVolume(row.id) : end?.focus()),
      ArrowLeft: () => {
        if (isAtEnd) return main?.focus()
        if (isOpenVolume) return onToggleVolume(row.id)
        // From a chapter this is its volume's row; for a loose chapter it is -1, which the check
        // before goTo drops.
        return rows.findLastIndex(({ kind }, at) => at < index && kind === 'volume')
      },
    }
    const move = moves[event.key]
    if (!move) return
    event.preventDefault()
    const target = move()
    if (target !== undefined && target >= 0) goTo(target)
  }
  return {
    tabStop,
    listProps: {
      onKeyDown: handleKeyDown,
      onFocus: ({ target }: FocusEvent) => setVisitedId(rows[rowIndexOf(target)]?.id),
      onBlur: ({ relatedTarget }: FocusEvent) => {
        // Moving between rows keeps the visited one. `relatedTarget` is null when the focus goes
        // nowhere, and that counts as leaving.
        if (!listRef.current?.contains(relatedTarget)) setVisitedId(undefined)
      },
    },
  }
}

/** NaN outside the rows. */
export function rowIndexOf(target: EventTarget): number {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-list-row]') : null
  return Number(row?.dataset.listRow)
}
