import * as stylex from '@stylexjs/stylex'
import { useLayoutEffect, type MouseEvent, type PointerEvent, type ReactNode, type RefObject } from 'react'
import { mergeProps, type KitStyles } from '../../hooks/merge-props.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import type { ControlSize } from '../../hooks/size.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { color, spacing, text } from '../../tokens.stylex.ts'
import { Divider } from '../divider/divider.tsx'
import { useWindowedRows, type ListPart } from '../windowing/use-windowed-rows.ts'
import type { LineSection, OptionLine } from './option-lines.ts'
import { OptionRow, type OptionRowProps } from './option-row.tsx'

type RowLook = Pick<OptionRowProps, 'isSelected' | 'states' | 'aria-label' | 'xstyle'>

interface OptionListProps {
  id: string
  label: string
  lines: readonly OptionLine[]
  size: ControlSize
  /** −1 for none. */
  highlightedIndex: number
  getItemId: (index: number) => string
  onItemClick: (index: number) => void
  onItemHover: (index: number) => void
  /** The names by which a theme finds rows and headings. */
  component: string
  headingComponent: string
  getRowLook: (option: OptionRowProps['option'], index: number) => RowLook
  /** Keeps its identity while it draws the same: all rows follow it. */
  renderRow: OptionRowProps['children']
  isMultiselectable?: boolean
  listboxRef?: RefObject<HTMLDivElement | null>
  /** Shown in place of the lines when there are none. */
  children?: ReactNode
  xstyle?: KitStyles
}

const ROW_HEIGHTS: Record<ControlSize, number> = { sm: 28, md: 32, lg: 36 }

const styles = stylex.create({
  listbox: {
    boxSizing: 'border-box',
    minHeight: 0,
    padding: spacing[1],
    overflowX: 'hidden',
    overflowY: 'auto',
    overscrollBehavior: 'contain',
    // The highlighted row shows where the keyboard is.
    outlineStyle: 'none',
  },
  // Its margin must not reach out of the line, which is measured.
  divider: { display: 'flow-root' },
  line: { marginBlock: spacing[1] },
  heading: {
    paddingBlock: spacing[1],
    paddingInline: spacing[2],
    color: color.textSecondary,
    fontSize: text.supportingSize,
    lineHeight: text.supportingLeading,
    userSelect: 'none',
  },
  room: (height: number) => ({ height }),
})

/** The rows of an open selector. However many there are, the highlighted one is always in the page. */
export function OptionList({
  id,
  label,
  lines,
  size,
  highlightedIndex,
  getItemId,
  onItemClick,
  onItemHover,
  component,
  headingComponent,
  getRowLook,
  renderRow,
  isMultiselectable,
  listboxRef,
  children,
  xstyle,
}: OptionListProps) {
  const optionCount = lines.reduce((count, line) => (line.kind === 'option' ? count + 1 : count), 0)
  const highlightedLine = lines.findIndex((line) => line.kind === 'option' && line.index === highlightedIndex)
  const { listRef, parts, heightOf } = useWindowedRows<HTMLDivElement>({
    count: lines.length,
    rowHeight: ROW_HEIGHTS[size],
    keep: [highlightedLine],
  })
  const mergedRef = useMergedRefs(listRef, listboxRef)
  const isWhole = parts.every(({ isDrawn }) => isDrawn)

  // Rows come and go while the author scrolls or types, and the list would be as wide as the widest each time.
  useLayoutEffect(() => {
    const list = listRef.current
    if (list) list.style.minWidth = `${list.offsetWidth}px`
  })

  const renderLine = (line: OptionLine, place: number) => {
    if (line.kind === 'divider') {
      return (
        <div
          key={`divider ${place}`}
          aria-hidden="true"
          data-list-row={place}
          {...stylex.props(styles.divider)}
        >
          <Divider xstyle={styles.line} />
        </div>
      )
    }
    if (line.kind === 'heading') {
      return (
        <div
          key="heading"
          aria-hidden="true"
          data-list-row={place}
          {...mergeProps(themeProps(headingComponent), stylex.props(styles.heading))}
        >
          {line.section?.title}
        </div>
      )
    }
    return (
      <OptionRow
        key={line.option.value}
        id={getItemId(line.index)}
        option={line.option}
        index={line.index}
        line={place}
        isHighlighted={line.index === highlightedIndex}
        size={size}
        component={component}
        setSize={isWhole ? undefined : optionCount}
        {...getRowLook(line.option, line.index)}
      >
        {renderRow}
      </OptionRow>
    )
  }
  const renderPart = ({ from, to, isDrawn }: ListPart) =>
    isDrawn
      ? lines.slice(from, to).map((line, offset) => renderLine(line, from + offset))
      : [
          <div
            key={`room ${from}`}
            aria-hidden="true"
            {...stylex.props(styles.room(heightOf({ from, to })))}
          />,
        ]

  return (
    // The keys are the combobox's.
    <div
      ref={mergedRef}
      id={id}
      // Without options it is no list but a place for words.
      role={children ? undefined : 'listbox'}
      tabIndex={-1}
      aria-label={children ? undefined : label}
      // For the sheet, where the list has focus itself.
      aria-activedescendant={highlightedLine === -1 ? undefined : getItemId(highlightedIndex)}
      aria-multiselectable={children ? undefined : isMultiselectable}
      // Focus stays with the trigger or the search field, which hear the keys.
      onMouseDown={(event) => event.preventDefault()}
      onClick={(event) => withOption(event, onItemClick)}
      // Not its arrival over a row: rows also arrive under a pointer that rests while the keys scroll.
      onPointerMove={(event) => withOption(event, onItemHover)}
      {...stylex.props(styles.listbox, xstyle)}
    >
      {groupBySection(parts, lines).flatMap(({ section, parts: own }) => {
        const rows = own.flatMap(renderPart)
        if (!section || !own.some(({ isDrawn }) => isDrawn)) return rows
        return [
          <div key={`section ${section.place}`} role="group" aria-label={section.title}>
            {rows}
          </div>,
        ]
      })}
      {children}
    </div>
  )
}

/** Calls back with the enabled option that an event of the list is about. */
function withOption({ target }: MouseEvent | PointerEvent, act: (index: number) => void): void {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-option]') : null
  if (row && row.getAttribute('aria-disabled') !== 'true') act(Number(row.dataset.option))
}

/** Cuts parts where a section begins or ends, so that each section has an element of its own. */
function groupBySection(parts: readonly ListPart[], lines: readonly OptionLine[]) {
  const groups: { section: LineSection | undefined; parts: ListPart[] }[] = []
  for (const part of parts) {
    let { from } = part
    while (from < part.to) {
      const section = lines[from]?.section
      let to = from + 1
      while (to < part.to && lines[to]?.section === section) to++
      const last = groups.at(-1)
      if (last && last.section === section) last.parts.push({ ...part, from, to })
      else groups.push({ section, parts: [{ ...part, from, to }] })
      from = to
    }
  }
  return groups
}
