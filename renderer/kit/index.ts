// How everything looks, and in which language it speaks
export * from './theme/index.ts'
export * from './messages/index.ts'

// Text, icons, buttons and links
export { showWholeWhenCutOff } from './text/cut-off.ts'
export { Heading } from './text/heading.tsx'
export type { HeadingLevel } from './text/text-styles.ts'
export { Text } from './text/text.tsx'
export { useTruncation } from './text/use-truncation.ts'
export { VisuallyHidden } from './text/visually-hidden.tsx'
export { Icon, renderIconSlot, type IconColor, type IconSlot } from './icon/icon.tsx'
export { getIcon, neutralIconRegistry } from './icon/registry.tsx'
export { registerSpinnerVars, Spinner } from './icon/spinner.tsx'
export { Button, type ButtonVariant } from './button/button.tsx'
export { useInteractiveRole } from './button/interactive-role.ts'
export { createLinkWithTo, useLinkComponent } from './button/link.tsx'
export { overlayStyles } from './button/overlay.ts'

// Where things stand: boxes, lists, what scrolls
export { Card } from './layout/card.tsx'
export { container } from './layout/container.ts'
export { supportsInternalContentWidthAlignment } from './layout/content-width.ts'
export { DialogHeader } from './layout/dialog-header.tsx'
export { LayoutContent, LayoutFooter, LayoutHeader } from './layout/layout-slots.tsx'
export { Layout } from './layout/layout.tsx'
export { rtlStyles } from './layout/rtl-styles.ts'
export { Section } from './layout/section.tsx'
export type { Length } from './layout/spacing.ts'
export { Stack } from './layout/stack.tsx'
export { hasInteractiveAncestor, useClickableContainer } from './list/clickable-container.ts'
export { Item } from './list/item.tsx'
export { computeTargetAndRel } from './list/link-target.ts'
export { ListContext } from './list/list-context.ts'
export { ListItem } from './list/list-item.tsx'
export { List } from './list/list.tsx'
export { useScrollOverflow } from './scroll/use-scroll-overflow.ts'
export { useScrollableArea } from './scroll/use-scrollable-area.ts'
export { useWindowedRows } from './controls/windowing/use-windowed-rows.ts'
export { Divider } from './controls/divider/divider.tsx'

// What floats above the page
export { useDialogContext } from './dialog/dialog-context.ts'
export { Dialog, type DialogProps } from './dialog/dialog.tsx'
export { AlertDialog } from './controls/alert-dialog/alert-dialog.tsx'
export { Popover } from './popover/popover.tsx'
export { usePopover, usePopover as usePopoverImplementation } from './popover/use-popover.tsx'
export { Tooltip } from './tooltip/tooltip.tsx'
export { useAnnounce } from './tooltip/use-announce.ts'
export { useTooltip, type TooltipOptions } from './tooltip/use-tooltip.tsx'
export { LayerDepthProvider, useLayerDepth, useLayerDismissal } from './layers/dismissal.ts'
export { useKeepLayerOpenProps } from './layers/keep-open.ts'
export { useLayer, type Layer } from './layers/layer.tsx'
export { getDialogDirection, resolveDialogPositionOffsets } from './layers/position.ts'
export { useScrollLock } from './layers/scroll-lock.ts'
export { isImeKeyEvent, isTextComposing, isTopmostLayer } from './layers/stack.ts'

// Menus
export { ContextMenu } from './controls/dropdown/context-menu.tsx'
export type { DropdownMenuProps } from './controls/dropdown/dropdown-menu-props.ts'
export { DropdownMenu } from './controls/dropdown/dropdown-menu.tsx'
export { DropdownMenuSubMenu } from './controls/dropdown/dropdown-sub-menu.tsx'
export { renderDropdownItems } from './controls/dropdown/render-dropdown-items.tsx'
export { resolveMenuWidth } from './controls/dropdown/resolve-menu-width.ts'
export { useMenuHover } from './controls/dropdown/use-menu-hover.ts'
export { useMenuOverflow } from './controls/dropdown/use-menu-overflow.ts'
export { DropdownMenuDivider } from './controls/menu/dropdown-menu-divider.tsx'
export { DropdownMenuItem } from './controls/menu/dropdown-menu-item.tsx'
export {
  DropdownMenuRadioGroup,
  DropdownMenuRadioGroupContext,
  DropdownMenuRadioItem,
} from './controls/menu/dropdown-menu-radio.tsx'
export { DropdownMenuContext } from './controls/menu/menu-context.ts'
export type { MenuItemData } from './controls/menu/menu-items.ts'
export type { BottomSheetProps } from './controls/sheet/bottom-sheet-props.ts'
export { BottomSheet } from './controls/sheet/bottom-sheet.tsx'
export { BottomSheetSwitcher } from './controls/sheet-switcher/bottom-sheet-switcher.tsx'

// What the author fills in
export { FieldLabel } from './controls/field/field-label.tsx'
export { FieldStatus } from './controls/field/field-status.tsx'
export { Field } from './controls/field/field.tsx'
export { InputGroup, InputGroupText } from './controls/field/input-group.tsx'
export { TextInput, type TextInputProps } from './controls/text-input/text-input.tsx'
export { TextArea, type TextAreaProps } from './controls/text-area/text-area.tsx'
export { NumberInput, type NumberInputProps } from './controls/number-input/number-input.tsx'
export { CommandPaletteInput } from './controls/command-palette/command-palette-input.tsx'
export { FormLayoutContext } from './input/form-layout-context.ts'
export { useIndicatorFocusRing } from './input/indicator-focus-ring.ts'
export { useInputContainer } from './input/input-container.ts'
export { useResolvedRequired } from './input/resolved-required.ts'
export { useInputStatusIcon, type InputStatusIconOptions } from './input/use-input-status-icon.tsx'

// What the author chooses
export { CheckboxInput, type CheckboxInputProps } from './controls/checkbox/checkbox-input.tsx'
export { CheckboxListItem } from './controls/checkbox/checkbox-list-item.tsx'
export { CheckboxList } from './controls/checkbox/checkbox-list.tsx'
export { RadioListItem } from './controls/radio/radio-list-item.tsx'
export { RadioList, type RadioListProps } from './controls/radio/radio-list.tsx'
export { Switch, type SwitchProps } from './controls/switch/switch.tsx'
export { Slider } from './controls/slider/slider.tsx'
export { SegmentedControlItem } from './controls/segmented-control/segmented-control-item.tsx'
export {
  SegmentedControl,
  type SegmentedControlProps,
} from './controls/segmented-control/segmented-control.tsx'
export { TabList, type TabListProps } from './controls/tabs/tab-list.tsx'
export { Tab } from './controls/tabs/tab.tsx'
export { PanelSearchInput } from './controls/selector/panel-search-input.tsx'
export { Selector, type SelectorProps } from './controls/selector/selector.tsx'
export { useCombobox } from './controls/selector/use-combobox.ts'
export { useSelectedItemOffset } from './controls/selector/use-selected-item-offset.ts'
export { useSelectorPresentation } from './controls/selector/use-selector-presentation.ts'
export { MultiSelector, type MultiSelectorProps } from './controls/multi-selector/multi-selector.tsx'
export { useMultiCombobox } from './controls/multi-selector/use-multi-combobox.ts'
export {
  filterOptionsByQuery,
  getSelectableOptions,
  isDivider,
  isOptionData,
  isSection,
  normalizeOption,
  optionMatchesQuery,
  type OptionData,
  type OptionEntry,
  type SelectableOption,
} from './controls/options/options.ts'
export {
  DefaultOption,
  SelectorOption,
  SelectorRowLayoutContext,
} from './controls/options/selector-option.tsx'
export { useHighlightedOptionScroll } from './controls/options/use-highlighted-option-scroll.ts'
export { useAdaptivePresentation } from './controls/presentation/use-adaptive-presentation.ts'
export { useFocusReturnVisibility } from './controls/presentation/use-focus-return-visibility.ts'
export { CheckIndicator } from './controls/indicator/check-indicator.tsx'
export { CheckboxIndicator } from './controls/indicator/checkbox-indicator.tsx'
export { indicatorScope } from './controls/indicator/indicator-scope.stylex.ts'
export { RadioIndicator } from './controls/indicator/radio-indicator.tsx'
export { useIndicator } from './controls/indicator/use-indicator.ts'

// What only shows something, or opens it
export { ClickableCard } from './controls/clickable-card/clickable-card.tsx'
export { EmptyState } from './controls/empty-state/empty-state.tsx'
export { ProgressBar } from './controls/feedback/progress-bar.tsx'
export { Progress } from './controls/feedback/progress.tsx'
export { defaultCellRenderer } from './controls/table/cell-text.ts'
export { pixel, proportional, resolveColumnWidths, type Column } from './controls/table/columns.ts'
export { generateColumns } from './controls/table/generate-columns.ts'
export { Table, TableBody, TableHeader, TableInner } from './controls/table/table.tsx'
export { TableCell, TableHeaderCell } from './controls/table-cells/table-cell.tsx'
export {
  toContextMenuOptions,
  wrapInTableContextMenu,
  type TableAction,
} from './controls/table-cells/table-context-menu.tsx'
export { TableContext, useTableContext } from './controls/table-cells/table-context.ts'
export { TableRow } from './controls/table-cells/table-row.tsx'
export { TableScrollWrapper } from './controls/table-cells/table-scroll-wrapper.tsx'
export { Badge, type BadgeVariant } from './controls/token/badge.tsx'
export { Token } from './controls/token/token.tsx'

// For components of a page's own
export { useEntryAnimation } from './hooks/entry-animation.ts'
export { mergeProps, mergeTwoProps } from './hooks/merge-props.ts'
export { mergeRefs, useMergedRefs } from './hooks/merge-refs.ts'
export { useLatest } from './hooks/latest.ts'
export { getObserver, observeResize, unobserveResize } from './hooks/resize.ts'
export { SizeProvider, useSize } from './hooks/size.ts'
export { focusFirstDescendant, isFocusable, isVisiblyFocusable } from './focus/focusable.ts'
export { focusOutlineProps, focusOutlineStyles, makeFocusOutlineProps } from './focus/outline.ts'
export { useFocusTrap } from './focus/use-focus-trap.ts'
export { useListFocus } from './focus/use-list-focus.ts'
export { getInteractionModality, useInteractionModalityTracking } from './interaction/modality.ts'
export { isActionTrigger, useTouchTrigger } from './interaction/touch-trigger.ts'
export { CommandPaletteContext, useCommandPaletteContext } from './keyboard/command-palette-context.ts'
export { Kbd } from './keyboard/kbd.tsx'
export { isApplePlatform, isPrintableCharacter, shouldDeferToCaret } from './keyboard/keys.ts'
export { useKeyboardHint } from './keyboard/use-keyboard-hint.tsx'
export { useTypeahead, type Typeahead } from './keyboard/use-typeahead.ts'
