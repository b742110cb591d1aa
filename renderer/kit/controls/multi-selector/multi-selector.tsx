/*
 * Draws a field from whose list several values can be chosen, and leaves the list open after each
 * choice. The owner's value passes through an optimistic copy, from which the summary, the ticks
 * and the next choice are derived. Options are filtered by the query, arranged into lines and
 * flattened into one array of rows; keyboard, hover and click address a row by its index in that
 * array. A choice ends in `select`, which calls the owner and shows the new value until the
 * owner's work is over.
 */
import * as stylex from '@stylexjs/stylex'
import {
  startTransition,
  useCallback,
  useId,
  useMemo,
  useOptimistic,
  useRef,
  useState,
  type ReactNode,
} from 'react'
import type { KitStyles } from '../../hooks/merge-props.ts'
import { useSize, type ControlSize } from '../../hooks/size.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { showWholeWhenCutOff } from '../../text/cut-off.ts'
import { font, spacing } from '../../tokens.stylex.ts'
import { useAnnounce } from '../../tooltip/use-announce.ts'
import { CheckboxInput } from '../checkbox/checkbox-input.tsx'
import { InputClearButton } from '../field/input-clear-button.tsx'
import { EmptyList } from '../options/empty-list.tsx'
import { findOnlyMatch } from '../options/highlight.ts'
import { getLineOptions, getOptionLines, type OptionLine } from '../options/option-lines.ts'
import { OptionList } from '../options/option-list.tsx'
import {
  filterOptionsByQuery,
  getSelectableOptions,
  isOptionDisabled,
  type OptionData,
  type SelectableOption,
} from '../options/options.ts'
import { DefaultOption } from '../options/selector-option.tsx'
import { useHighlightedOptionScroll } from '../options/use-highlighted-option-scroll.ts'
import { SelectorFrame, type OptionFieldProps } from '../selector/selector-frame.tsx'
import { selectorValueStyles } from '../selector/selector-value-styles.ts'
import { useSelectorPresentation } from '../selector/use-selector-presentation.ts'
import { SelectionSummary, type TriggerDisplay } from './selection-summary.tsx'
import { describeAll, SELECT_ALL, selectedFirst, toggleAll } from './selection.ts'
import { useMultiCombobox } from './use-multi-combobox.ts'

export interface MultiSelectorProps<Option extends OptionData = OptionData> extends OptionFieldProps<Option> {
  value: readonly string[]
  /** May answer the work that stores the choice: the control shows it until that has ended. */
  onChange?: (values: Option['value'][]) => void | Promise<unknown>
  hasClear?: boolean
  triggerDisplay?: TriggerDisplay
  maxBadges?: number
  /** Replaces the text of the trigger while something is chosen. */
  formatValue?: (options: readonly SelectableOption<Option>[]) => ReactNode
  /** Adds a row on top that chooses all others. */
  hasSelectAll?: boolean
  selectAllLabel?: string
}

const styles = stylex.create({
  row: { fontWeight: font.weightMedium },
  checkbox: { display: 'inline-flex', flexShrink: 0 },
  atEnd: { marginInlineStart: 'auto' },
  content: { flexGrow: 1, minWidth: 0 },
})

const selectAllSizes = stylex.create({
  sm: { paddingBlock: spacing['0_5'], paddingInline: spacing[1] },
  md: { paddingBlock: spacing[1], paddingInline: spacing[2] },
  lg: { paddingBlock: spacing[1], paddingInline: spacing[2] },
})
const SELECT_ALL_STYLES: Record<ControlSize, KitStyles> = {
  sm: [styles.row, selectAllSizes.sm],
  md: [styles.row, selectAllSizes.md],
  lg: [styles.row, selectAllSizes.lg],
}

/** A label is one line, like the value on the trigger. */
const OneLine = ({ children }: { children: ReactNode }) => (
  <span onPointerEnter={showWholeWhenCutOff} {...stylex.props(selectorValueStyles.text)}>
    {children}
  </span>
)

/**
 * Defined outside the component so that its identity is stable and `renderRow` stays memoised. An
 * option without a label shows its value.
 */
const renderDefaultOption = ({ label, ...option }: SelectableOption) => (
  <DefaultOption option={{ ...option, label: <OneLine>{label ?? option.value}</OneLine> }} />
)

/** A field whose value is any number of a list. */
export function MultiSelector<Option extends OptionData = OptionData>({
  value,
  onChange,
  options,
  placeholder,
  emptyText,
  emptySearchText,
  hasClear = false,
  triggerDisplay = 'count',
  maxBadges = 3,
  formatValue,
  renderOption: ownRenderOption,
  indicatorPosition = 'start',
  hasSelectAll = false,
  selectAllLabel: ownSelectAllLabel,
  presentation,
  ...field
}: MultiSelectorProps<Option>) {
  const translate = useTranslator()
  const announce = useAnnounce()
  const listboxId = useId()
  const size = useSize(field.size, 'md')
  const { hasSearch = false, isLoading = false, label } = field
  // Read-only and disabled are treated alike for keys, clicks on rows and the clear button.
  const isLocked = Boolean(field.isDisabled || field.isReadOnly)
  const selectAllLabel = ownSelectAllLabel ?? translate('@velmor.multiSelector.selectAll')
  const triggerRef = useRef<HTMLButtonElement>(null)
  const boxRef = useRef<HTMLDivElement>(null)
  const [query, setQuery] = useState('')
  const { optimisticValue, select } = useOptimisticValue(value, onChange)
  const selected = useMemo(() => new Set(optimisticValue), [optimisticValue])
  // The choice as it stood when the list opened; `undefined` while it is closed.
  const [selectedAtOpen, setSelectedAtOpen] = useState<ReadonlySet<string>>()

  // Not narrowed by the query, so the trigger can still name chosen options that the search hides.
  const all = useMemo(() => getSelectableOptions(options), [options])
  const matches = useMemo(() => filterOptionsByQuery(all, query), [all, query])
  // Judged over the rows the search leaves, the same ones that choosing all will change.
  const allSelection = describeAll(matches, selected)

  // Rows are counted on the closed list too, where a letter finds one: it must be the same once it is open.
  const firstValues = selectedAtOpen ?? selected
  // A search without matches removes this row as well, so it never stands alone above the empty
  // message.
  const hasSelectAllRow = hasSelectAll && matches.length > 0
  // The row on top has index 0 and the options are counted from 1. With options `a` and `b`, of
  // which `b` is chosen, the rows are all, `b`, `a` at 0, 1, 2.
  const lines = useMemo(() => {
    const rows = getOptionLines(options, query, selectedFirst(firstValues), hasSelectAllRow ? 1 : 0)
    const option = { value: SELECT_ALL, label: selectAllLabel }
    return hasSelectAllRow ? [{ kind: 'option', option, index: 0 } satisfies OptionLine, ...rows] : rows
  }, [options, query, firstValues, hasSelectAllRow, selectAllLabel])
  const sortedItems = useMemo(() => getLineOptions(lines), [lines])

  const surface = useSelectorPresentation({
    presentation,
    // Fixes the order for as long as the list is open: a row just chosen does not jump up until
    // the list closes.
    onShow: () => setSelectedAtOpen(selected),
    onHide: () => {
      // The next opening starts from the whole list.
      setQuery('')
      setSelectedAtOpen(undefined)
    },
    popoverOptions: { role: 'listbox', hasCloseButton: false, hasAutoFocus: hasSearch, isModal: false },
    triggerRef,
  })

  // Each branch builds the whole next value from the optimistic one, so a second choice made
  // before the owner has answered keeps the first. With `Lin` chosen and a search that leaves only
  // `Ada`, choosing all gives `Lin` and `Ada`.
  function toggle(toggled: string) {
    if (toggled === SELECT_ALL) select(toggleAll(matches, optimisticValue))
    else if (selected.has(toggled)) select(optimisticValue.filter((other) => other !== toggled))
    else select([...optimisticValue, toggled])
  }
  function clear() {
    // Removes disabled options and those hidden by the search too, unlike choosing all a second
    // time.
    select([])
    // No row changes in front of the author that would say so.
    announce(`${label}: ${translate('@velmor.multiSelector.selectedCount', { count: 0 })}`, 'polite')
  }

  // Gets the rows in the order they are drawn, the one on top included, so that a highlighted
  // index means the same here and in `OptionList`.
  const combobox = useMultiCombobox({
    selectableItems: sortedItems,
    isDisabled: isLocked,
    isOpen: surface.isOpen,
    hasSearch,
    onlyMatch: findOnlyMatch(sortedItems, query, hasSelectAllRow ? 1 : 0),
    onOpen: surface.show,
    onClose: surface.hide,
    onToggle: toggle,
    onClear: hasClear ? clear : undefined,
    hasValue: optimisticValue.length > 0,
    listboxId,
  })
  const { highlightedIndex, setHighlightedIndex, getItemId } = combobox
  const highlightByHover = useHighlightedOptionScroll({
    isOpen: surface.isOpen,
    highlightedIndex,
    setHighlightedIndex,
    getOptionId: getItemId,
    itemCount: sortedItems.length,
  })

  // Only rows built from `options` reach this function; the one on top, which is no `Option`, is
  // drawn by `renderRow` itself.
  const renderOption = (ownRenderOption ?? renderDefaultOption) as (option: SelectableOption) => ReactNode
  // Taken out as a string: `allSelection` is a new object at each render and would defeat the memo
  // below.
  const selectAllState = allSelection.state
  const renderRow = useCallback(
    (option: SelectableOption, isSelected: boolean) => {
      const isSelectAll = option.value === SELECT_ALL
      // `inert` takes it out of focus and out of the accessibility tree, so the empty label is not
      // read out and a click lands on the row.
      const checkbox = (
        // The row itself is what is chosen; its checkbox only shows it.
        <span
          key="checkbox"
          inert
          {...stylex.props(styles.checkbox, indicatorPosition === 'end' && styles.atEnd)}
        >
          <CheckboxInput
            label=""
            isLabelHidden
            value={isSelectAll && selectAllState === 'indeterminate' ? 'indeterminate' : isSelected}
            isDisabled={isOptionDisabled(option)}
            size={size === 'lg' ? 'md' : size}
          />
        </span>
      )
      const content = (
        <span key="content" {...stylex.props(styles.content)}>
          {isSelectAll ? <OneLine>{option.label}</OneLine> : renderOption(option)}
        </span>
      )
      return indicatorPosition === 'start' ? [checkbox, content] : [content, checkbox]
    },
    [renderOption, indicatorPosition, selectAllState, size],
  )

  return (
    <SelectorFrame
      {...field}
      component="multi-selector"
      listboxId={listboxId}
      triggerRef={triggerRef}
      boxRef={boxRef}
      surface={surface}
      combobox={combobox}
      optionCount={sortedItems.length}
      onTriggerKeyDown={combobox.onKeyDown}
      query={query}
      onQueryChange={(text) => {
        setQuery(text)
        // What was highlighted is another row now.
        setHighlightedIndex(-1)
      }}
      searchLabel={translate('@velmor.multiSelector.searchOptions')}
      value={
        <SelectionSummary
          display={triggerDisplay}
          count={optimisticValue.length}
          options={all.filter((option) => selected.has(option.value))}
          placeholder={placeholder}
          maxBadges={maxBadges}
          formatValue={formatValue as ((chosen: readonly SelectableOption[]) => ReactNode) | undefined}
        />
      }
      endContent={
        hasClear &&
        optimisticValue.length > 0 &&
        !isLocked && (
          <InputClearButton
            label={translate('@velmor.textInput.clearLabel', { label })}
            onClick={() => {
              // The button disappears with the last value, so focus goes to the trigger rather
              // than being lost.
              clear()
              triggerRef.current?.focus()
            }}
          />
        )
      }
    >
      <OptionList
        id={listboxId}
        label={label}
        lines={lines}
        size={size}
        highlightedIndex={highlightedIndex}
        getItemId={getItemId}
        onItemClick={(index) => {
          const option = sortedItems[index]
          // The combobox is told of the lock separately; clicks do not pass through it and need
          // their own check.
          if (option && !isLocked) toggle(option.value)
        }}
        onItemHover={highlightByHover}
        component="multi-selector-option"
        headingComponent="multi-selector-section-heading"
        getRowLook={({ value: rowValue }) =>
          rowValue === SELECT_ALL
            ? {
                isSelected: allSelection.isWhole,
                states: SELECT_ALL_STATES,
                xstyle: SELECT_ALL_STYLES[size],
                'aria-label':
                  selectAllState === 'indeterminate'
                    ? translate('@velmor.multiSelector.selectAllPartiallySelected', { label: selectAllLabel })
                    : undefined,
              }
            : { isSelected: selected.has(rowValue), xstyle: styles.row }
        }
        renderRow={renderRow}
        isMultiselectable
      >
        {matches.length === 0 && !isLoading && (
          <EmptyList
            component="multi-selector-empty-state"
            text={query === '' ? emptyText : emptySearchText}
          />
        )}
      </OptionList>
    </SelectorFrame>
  )
}

/**
 * One shared object for all renders. It is read only while rendering, so it can be declared below
 * the component.
 */
const SELECT_ALL_STATES = { 'select-all': 'select-all' }

/** Shows each choice at once; then the owner's value holds again, which may be another after a refusal. */
function useOptimisticValue(
  value: readonly string[],
  onChange: MultiSelectorProps['onChange'],
): { optimisticValue: readonly string[]; select: (values: string[]) => void } {
  // Follows `value` whenever no transition started by `select` is pending.
  const [optimisticValue, show] = useOptimistic(value)
  return {
    optimisticValue,
    select: (values) => {
      // Called before the transition, so the owner's synchronous updates are not part of it, and
      // an exception here leaves the shown value as it was.
      const work = onChange?.(values)
      startTransition(async () => {
        show(values)
        // Keeps the transition, and with it the shown choice, alive until the work settles. With
        // `Lin` chosen and `Ada` refused, both show until then and `Lin` alone after; without a
        // promise it ends at once.
        await work
      })
    },
  }
}
