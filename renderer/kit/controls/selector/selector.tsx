/*
 * Lets one value be chosen from a list of options, and joins the hooks behind that to the frame
 * that draws the trigger and the panel. The options are flattened, then filtered by the query;
 * highlight, typeahead and selection share indexes into that filtered list, so they must all be
 * given the same one. The presentation hook holds whether the list is open, and both the combobox
 * and the typeahead open it through show. A choice goes to onChange, and the trigger changes once
 * the owner passes the new value back.
 */
import * as stylex from '@stylexjs/stylex'
import { useCallback, useId, useMemo, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { useSize } from '../../hooks/size.ts'
import { renderIconSlot } from '../../icon/icon.tsx'
import { useTypeahead } from '../../keyboard/use-typeahead.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { VisuallyHidden } from '../../text/visually-hidden.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'
import { CheckIndicator } from '../indicator/check-indicator.tsx'
import { EmptyList } from '../options/empty-list.tsx'
import { findOnlyMatch } from '../options/highlight.ts'
import { getOptionLines } from '../options/option-lines.ts'
import { OptionList } from '../options/option-list.tsx'
import {
  filterOptionsByQuery,
  getSelectableOptions,
  isOptionDisabled,
  optionText,
  type OptionData,
  type SelectableOption,
} from '../options/options.ts'
import { DefaultOption } from '../options/selector-option.tsx'
import { useHighlightedOptionScroll } from '../options/use-highlighted-option-scroll.ts'
import { SelectorFrame, type OptionFieldProps } from './selector-frame.tsx'
import { selectorValueStyles } from './selector-value-styles.ts'
import { useCombobox } from './use-combobox.ts'
import { useSelectedItemOffset } from './use-selected-item-offset.ts'
import { useSelectorPresentation } from './use-selector-presentation.ts'

export interface SelectorProps<Option extends OptionData = OptionData> extends OptionFieldProps<Option> {
  value?: string | null
  onChange?: (value: Option['value']) => void
  /** The trigger shows the icon of the chosen option alone, where there is no room for its name. */
  isIconOnly?: boolean
}

const styles = stylex.create({
  content: { flexGrow: 1, minWidth: 0 },
  mark: {
    display: { default: 'inline-flex', ':empty': 'none' },
    justifyContent: 'center',
    flexShrink: 0,
    minWidth: spacing[4],
  },
})

/**
 * Stands outside the component so that it is the same function at each render, which lets the
 * memoised renderRow stay the same too.
 */
const renderDefaultOption = (option: SelectableOption) => <DefaultOption option={option} />

/** A field whose value is one of a list. */
export function Selector<Option extends OptionData = OptionData>({
  value,
  onChange,
  options,
  placeholder,
  emptyText,
  emptySearchText,
  renderOption: ownRenderOption,
  indicatorPosition = 'end',
  presentation,
  isIconOnly = false,
  ...field
}: SelectorProps<Option>) {
  const translate = useTranslator()
  const listboxId = useId()
  const size = useSize(field.size, 'md')
  const { hasSearch = false, isLoading = false, label } = field
  // A disabled and a read-only field are alike in refusing a choice, by key, by typeahead or by a
  // press on a row.
  const isLocked = Boolean(field.isDisabled || field.isReadOnly)
  const triggerRef = useRef<HTMLButtonElement>(null)
  const boxRef = useRef<HTMLDivElement>(null)
  const listboxRef = useRef<HTMLDivElement>(null)
  const [query, setQuery] = useState('')

  const all = useMemo(() => getSelectableOptions(options), [options])
  const selectableItems = useMemo(() => filterOptionsByQuery(all, query), [all, query])
  // Searched among all options and not the filtered ones, so the trigger keeps its label and icon
  // while a query hides the chosen row.
  const selected = all.find((option) => option.value === value)
  // A value without an option still counts unless it is empty: "x" is then shown as "x", while
  // null gives way to the placeholder. An option whose own value is the empty string counts as
  // chosen as well.
  const hasValue = selected !== undefined || Boolean(value)
  const name = selected?.label ?? (value || placeholder)

  const surface = useSelectorPresentation({
    presentation,
    // The query ends with the list, so the next opening starts from all options again.
    onHide: () => setQuery(''),
    popoverOptions: { role: 'listbox', hasCloseButton: false, hasAutoFocus: hasSearch, isModal: false },
    triggerRef,
  })
  const { isOpen, show, hide } = surface
  // The lines are worked out only for an open list; a closed one gets an empty array, however many
  // options there are.
  const lines = useMemo(() => (isOpen ? getOptionLines(options, query) : []), [isOpen, options, query])
  const combobox = useCombobox({
    selectableItems,
    value,
    isDisabled: isLocked,
    isOpen,
    hasSearch,
    onlyMatch: findOnlyMatch(selectableItems, query),
    onOpen: show,
    onClose: hide,
    onSelect: (chosen) => onChange?.(chosen),
    // Adds to the latest query and not to the one of this render, so two quick characters, "a" and
    // "b", give "ab" and neither is lost.
    onSearchSeed: (character) => setQuery((typed) => typed + character),
    listboxId,
  })
  const { highlightedIndex, setHighlightedIndex, getItemId } = combobox
  const highlightByHover = useHighlightedOptionScroll({
    isOpen,
    highlightedIndex,
    setHighlightedIndex,
    getOptionId: getItemId,
    itemCount: selectableItems.length,
  })

  const typeahead = useTypeahead({
    getItemLabels: () => selectableItems.map(optionText),
    // A closed list has no highlight to go on from, so matching starts at the chosen row, or at -1
    // when nothing in the filtered list is chosen.
    getCurrentIndex: () =>
      isOpen ? highlightedIndex : selectableItems.findIndex((option) => option.value === value),
    // An index past the end of the list counts as disabled, so it cannot be matched.
    isDisabled: (index) => {
      const option = selectableItems[index]
      return option === undefined || isOptionDisabled(option)
    },
    onMatch: (index) => {
      // A match opens a closed list and then highlights the row. If show reports that it did not
      // open, the highlight stays untouched.
      if (isOpen || show()) setHighlightedIndex(index)
    },
  })

  // Without a wish of its own the list lies over the trigger; with a search field that would hide the field.
  const isOverlaid = field.placement === undefined && !hasSearch && surface.activePresentation === 'popover'
  // Measures only while the list is open and lies over the trigger. The offset reaches the frame
  // as its overlap under the same condition; otherwise the frame gets undefined and places the
  // list beside the trigger.
  const { offset } = useSelectedItemOffset({
    isOpen: isOpen && isOverlaid,
    selectedItemIndex: selectableItems.findIndex((option) => option.value === value),
    listboxId,
    listboxRef,
    anchorRef: boxRef,
  })

  // The rows below are typed with the basic option. The cast holds because the options they are
  // given come from the owner's own list.
  const renderOption = (ownRenderOption ?? renderDefaultOption) as (option: SelectableOption) => ReactNode
  // Stays the same function until the option's renderer or the side of the mark changes, so the
  // list is not handed a new one at each render.
  const renderRow = useCallback(
    (option: SelectableOption, isSelected: boolean) => {
      const isRowDisabled = isOptionDisabled(option)
      const mark = (
        <span key="mark" {...stylex.props(styles.mark)}>
          <CheckIndicator
            state={isSelected ? 'checked' : 'unchecked'}
            size="sm"
            isDisabled={isRowDisabled}
            className={themeProps('selector-check').className}
          />
        </span>
      )
      const content = (
        <span key="content" {...stylex.props(styles.content)}>
          {renderOption(option)}
        </span>
      )
      // The mark and the content differ only in order, and their keys let React tell them apart
      // when the side changes.
      return indicatorPosition === 'start' ? [mark, content] : [content, mark]
    },
    [renderOption, indicatorPosition],
  )

  return (
    <SelectorFrame
      {...field}
      component="selector"
      listboxId={listboxId}
      triggerRef={triggerRef}
      boxRef={boxRef}
      surface={surface}
      combobox={combobox}
      optionCount={selectableItems.length}
      onTriggerKeyDown={(event: KeyboardEvent) => {
        // Typeahead is asked first, and a key it takes goes no further; preventing the event keeps
        // the browser from acting on it too, as Space would press the button. With a search field
        // the characters belong to the query, so the combobox gets the key directly.
        if (!hasSearch && !isLocked && typeahead.onKeyDown(event)) event.preventDefault()
        else combobox.onKeyDown(event)
      }}
      query={query}
      onQueryChange={(text) => {
        setQuery(text)
        // What was highlighted is another row now.
        setHighlightedIndex(-1)
      }}
      searchLabel={translate('@velmor.selector.searchOptions')}
      overlap={isOverlaid ? offset : undefined}
      value={
        <span {...stylex.props(selectorValueStyles.value, !hasValue && selectorValueStyles.placeholder)}>
          {selected && renderIconSlot(selected.icon, { size: 'sm', color: 'secondary' })}
          {isIconOnly ? (
            <VisuallyHidden>{name}</VisuallyHidden>
          ) : (
            <span {...stylex.props(selectorValueStyles.text)}>{name}</span>
          )}
        </span>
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
          // The lock is checked again here because a list can stay open after its field is
          // disabled. An index without an option is ignored.
          const option = selectableItems[index]
          if (option && !isLocked) combobox.onItemSelect(option)
        }}
        onItemHover={highlightByHover}
        component="selector-option-row"
        headingComponent="selector-section-heading"
        getRowLook={(option) => ({ isSelected: option.value === value })}
        renderRow={renderRow}
        listboxRef={listboxRef}
      >
        {selectableItems.length === 0 && !isLoading && (
          <EmptyList component="selector-empty-state" text={query === '' ? emptyText : emptySearchText} />
        )}
      </OptionList>
    </SelectorFrame>
  )
}
