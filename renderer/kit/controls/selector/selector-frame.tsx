import * as stylex from '@stylexjs/stylex'
import { type KeyboardEvent, type ReactNode, type Ref, type RefObject } from 'react'
import { isShown } from '../../hooks/is-shown.ts'
import { useMergedRefs } from '../../hooks/merge-refs.ts'
import { Icon } from '../../icon/icon.tsx'
import { Spinner } from '../../icon/spinner.tsx'
import { bareControl } from '../../input/bare-control.ts'
import type { LayerPlacement } from '../../layers/position.ts'
import { isImeKeyEvent } from '../../layers/stack.ts'
import { useTranslator } from '../../messages/provider.tsx'
import { themeProps } from '../../theme/theme-props.ts'
import { color, duration, font, layout, spacing, text } from '../../tokens.stylex.ts'
import type { OptionData, OptionEntry, SelectableOption } from '../options/options.ts'
import type { ListPresentation } from '../presentation/use-adaptive-presentation.ts'
import { useAnchorRoom } from '../presentation/use-anchor-room.ts'
import { useInputField, type InputFieldProps } from '../text-input/use-input-field.tsx'
import { PanelSearchInput } from './panel-search-input.tsx'
import { SelectorBottomSheet } from './selector-bottom-sheet.tsx'
import type { useSelectorPresentation } from './use-selector-presentation.ts'

/** What both selectors take. */
interface SelectorFieldProps extends InputFieldProps {
  /** The trigger, which takes focus. */
  ref?: Ref<HTMLButtonElement>
  'aria-labelledby'?: string
  variant?: 'default' | 'ghost'
  placement?: LayerPlacement
  isLoading?: boolean
  hasSearch?: boolean
  searchPlaceholder?: string
}

/** What a selector also takes, and does with it what its own list needs. */
export interface OptionFieldProps<Option extends OptionData> extends SelectorFieldProps {
  options: readonly OptionEntry<Option>[]
  /** Shown while nothing is chosen. */
  placeholder?: string
  emptyText?: string
  emptySearchText?: string
  renderOption?: (option: SelectableOption<Option>) => ReactNode
  /** Where the mark of a chosen row stands. */
  indicatorPosition?: 'start' | 'end'
  presentation?: ListPresentation
}

interface SelectorFrameProps extends SelectorFieldProps {
  /** The name by which a theme finds the control and its parts. */
  component: 'selector' | 'multi-selector'
  listboxId: string
  triggerRef: RefObject<HTMLButtonElement | null>
  /** The box around the trigger, beside which the list stands. */
  boxRef: RefObject<HTMLDivElement | null>
  surface: ReturnType<typeof useSelectorPresentation>
  combobox: {
    highlightedIndex: number
    getItemId: (index: number) => string
    onTriggerClick: () => void
    onKeyDown: (event: KeyboardEvent) => void
  }
  optionCount: number
  /** Hears the keys of the trigger. */
  onTriggerKeyDown: (event: KeyboardEvent) => void
  query: string
  onQueryChange: (query: string) => void
  searchLabel: string
  /** CSS pixels by which the list stands higher than right below the trigger; absent, it stands beside it. */
  overlap?: number
  /** What is chosen. */
  value: ReactNode
  /** Between the value and the chevron. */
  endContent?: ReactNode
  /** The listbox, drawn while it is open. */
  children: ReactNode
}

const STILL = '@media (prefers-reduced-motion: reduce)'
const SEARCH_KEYS = new Set(['ArrowDown', 'ArrowUp', 'PageUp', 'PageDown', 'Enter', 'Escape'])

const styles = stylex.create({
  open: { borderColor: layout.inputFocus, outlineStyle: 'solid' },
  quietFocus: { borderColor: color.borderEmphasized, outlineStyle: 'none' },
  ghost: {
    width: 'auto',
    maxWidth: '100%',
    alignSelf: 'flex-start',
    borderColor: 'transparent',
    outlineStyle: { default: 'none', ':has(:focus-visible)': 'solid' },
    backgroundColor: { default: 'transparent', ':hover': color.overlayHover },
    color: color.textSecondary,
    fontWeight: font.weightMedium,
  },
  pressable: {
    transform: { default: null, ':active': 'scale(0.98)', [STILL]: null },
  },
  trigger: {
    flexGrow: 1,
    fontSize: { default: null, '@media (pointer: coarse)': `max(1rem, ${text.labelSize})` },
    textAlign: 'start',
    cursor: 'default',
    // The whole box is the trigger.
    '::after': { content: '""', position: 'absolute', inset: spacing[0] },
  },
  inFront: { display: 'inline-flex', position: 'relative', zIndex: 1 },
  chevron: {
    color: color.iconSecondary,
    transitionProperty: 'transform',
    transitionDuration: { default: duration.fast, [STILL]: '0s' },
    transitionTimingFunction: layout.easeStandard,
  },
  fadedChevron: { color: color.iconDisabled },
  turned: { transform: 'rotate(180deg)' },
  // A longer label is cut off or takes a second line, or it would reach across half the window.
  layer: {
    minWidth: 'anchor-size(width)',
    maxWidth: `max(anchor-size(width), ${spacing[12]} * 10)`,
  },
  panel: {
    display: 'flex',
    flexDirection: 'column',
    maxHeight: `calc(${spacing[12]} * 9)`,
  },
  within: (room: number) => ({ maxHeight: `min(${spacing[12]} * 9, ${room}px - ${spacing[3]})` }),
  searchInPopover: { paddingInline: `calc(${spacing[1]} + ${layout.borderWidth})` },
})

/** The field of a selector: its trigger, and beside it the panel with the search field and the list. */
export function SelectorFrame({
  component,
  listboxId,
  triggerRef,
  boxRef,
  surface,
  combobox,
  optionCount,
  onTriggerKeyDown,
  query,
  onQueryChange,
  searchLabel,
  overlap,
  value,
  endContent,
  children,
  variant = 'default',
  placement = 'below',
  isLoading = false,
  hasSearch = false,
  searchPlaceholder,
  ref,
  ...field
}: SelectorFrameProps) {
  const translate = useTranslator()
  const { popover, isOpen } = surface
  const { isDisabled = false, isReadOnly = false } = field
  const isGhost = variant === 'ghost'
  const { inputRef, inputProps, statusIcon, getBoxProps, renderField } = useInputField<
    HTMLButtonElement,
    typeof field
  >(field)
  const { readOnly: _readOnly, required: _required, ...buttonProps } = inputProps
  // An owner may disable the field while it stores a choice. The keyboard would lose a list that is still open.
  const disabledProps = isOpen && isDisabled ? { disabled: false, 'aria-disabled': true } : {}
  const buttonRef = useMergedRefs(ref, inputRef, triggerRef)
  const boxProps = getBoxProps(
    component,
    isOpen && styles.open,
    surface.isTriggerFocusRingSuppressed && styles.quietFocus,
    isGhost && styles.ghost,
    isGhost && !isDisabled && !isReadOnly && styles.pressable,
  )
  const mergedBoxRef = useMergedRefs<HTMLDivElement>(boxProps.ref, popover.triggerRef, boxRef)
  const { room, measureRoom } = useAnchorRoom(boxRef, placement, isOpen)

  const { highlightedIndex, getItemId } = combobox
  const hasHighlight = isOpen && highlightedIndex >= 0 && highlightedIndex < optionCount
  const activeDescendant = hasHighlight ? getItemId(highlightedIndex) : undefined

  function handleSearchKey(event: KeyboardEvent) {
    if (isImeKeyEvent(event)) return
    // With a query, Tab goes to the button that clears it.
    const leaves = event.key === 'Tab' && (event.shiftKey || query === '')
    if (leaves || SEARCH_KEYS.has(event.key)) combobox.onKeyDown(event)
  }

  const isSheet = surface.activePresentation === 'bottom-sheet'
  const panel = (
    // Hears the keys of the list inside.
    <div
      onKeyDown={isSheet && !hasSearch ? onTriggerKeyDown : undefined}
      {...stylex.props(styles.panel, !isSheet && room !== undefined && styles.within(room))}
    >
      {hasSearch && (
        <PanelSearchInput
          id={`${listboxId}-search`}
          label={searchLabel}
          clearLabel={translate('@velmor.textInput.clearLabel', { label: searchLabel })}
          placeholder={searchPlaceholder}
          role="combobox"
          aria-expanded={isOpen}
          aria-controls={listboxId}
          aria-autocomplete="list"
          aria-activedescendant={activeDescendant}
          value={query}
          onValueChange={(text) => {
            onQueryChange(text)
            // What is found begins at the top, wherever the author had scrolled to.
            document.getElementById(listboxId)?.scrollTo({ top: 0 })
          }}
          onKeyDown={handleSearchKey}
          onContainerKeyDown={(event) => {
            const isFromInput = event.target instanceof HTMLInputElement
            if (!isFromInput && event.key === 'Tab' && !event.shiftKey) combobox.onKeyDown(event)
          }}
          className={themeProps(`${component}-search`).className}
          xstyle={component === 'selector' && !isGhost && styles.searchInPopover}
        />
      )}
      {children}
    </div>
  )

  return renderField(
    <>
      <div {...boxProps} ref={mergedBoxRef} onClick={undefined} onMouseUp={undefined}>
        <button
          {...buttonProps}
          {...disabledProps}
          ref={buttonRef}
          type="button"
          role="combobox"
          aria-haspopup="listbox"
          aria-expanded={isOpen}
          aria-controls={isOpen ? listboxId : undefined}
          aria-activedescendant={hasSearch ? undefined : activeDescendant}
          aria-busy={isLoading || undefined}
          aria-readonly={isReadOnly || undefined}
          // To the browser a press on it is then no press outside the list, which would close it first.
          popoverTarget={popover.id}
          onClick={(event) => {
            event.preventDefault()
            measureRoom()
            combobox.onTriggerClick()
          }}
          onKeyDown={(event) => {
            if (!isOpen) measureRoom()
            onTriggerKeyDown(event)
          }}
          onFocus={surface.onTriggerFocus}
          {...stylex.props(bareControl.base, styles.trigger)}
        >
          {value}
        </button>
        {(isShown(endContent) || isShown(statusIcon)) && (
          <span {...stylex.props(styles.inFront)}>
            {endContent}
            {statusIcon}
          </span>
        )}
        {isLoading ? (
          <Spinner size="sm" shade="subtle" />
        ) : (
          <Icon
            icon="chevronDown"
            size="sm"
            xstyle={[styles.chevron, isOpen && styles.turned, isDisabled && styles.fadedChevron]}
          />
        )}
      </div>
      {isSheet ? (
        <SelectorBottomSheet
          isOpen={surface.isSheetOpen}
          onOpenChange={surface.onSheetOpenChange}
          label={field.label}
          finalFocusRef={triggerRef}
          initialFocusRef={{
            get current() {
              return document.getElementById(hasSearch ? `${listboxId}-search` : listboxId)
            },
          }}
        >
          {panel}
        </SelectorBottomSheet>
      ) : (
        popover.render(isOpen ? panel : null, {
          placement,
          alignment: 'start',
          offset: spacing[1],
          xstyle: styles.layer,
          ...(overlap !== undefined && {
            positioning: 'custom',
            style: { top: 'anchor(bottom)', insetInlineStart: 'anchor(start)', marginTop: -overlap },
          }),
        })
      )}
    </>,
  )
}
