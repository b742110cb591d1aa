// How everything looks, and in which language it speaks
export * from './theme/index.ts'
export * from './messages/index.ts'

// Text, icons, buttons and links
export { showWholeWhenCutOff } from './text/cut-off.ts'
export { Heading, type HeadingProps } from './text/heading.tsx'
export type { HeadingLevel, TextColor, TextWeight } from './text/text-styles.ts'
export { Text, type TextProps, type TextSize, type TextType } from './text/text.tsx'
export { useTruncation } from './text/use-truncation.ts'
export { VisuallyHidden, type VisuallyHiddenProps } from './text/visually-hidden.tsx'
export {
  Icon,
  renderIconSlot,
  type IconColor,
  type IconProps,
  type IconSize,
  type IconSlot,
} from './icon/icon.tsx'
export { getIcon, neutralIconRegistry, registerThemeIcons, type IconRegistry } from './icon/registry.tsx'
export {
  registerSpinnerVars,
  Spinner,
  type SpinnerProps,
  type SpinnerShade,
  type SpinnerSize,
} from './icon/spinner.tsx'
export { Button, type ButtonProps, type ButtonVariant } from './button/button.tsx'
export { useInteractiveRole } from './button/interactive-role.ts'
export { createLinkWithTo, LinkProvider, useLinkComponent } from './button/link.tsx'
export { overlayStyles } from './button/overlay.ts'

// Where things stand: boxes, lists, what scrolls
export { Card, type CardElevation, type CardProps, type CardVariant } from './layout/card.tsx'
export { container, type ContainerKind, type ContainerOptions } from './layout/container.ts'
export { supportsInternalContentWidthAlignment } from './layout/content-width.ts'
export { DialogHeader, type DialogHeaderProps } from './layout/dialog-header.tsx'
export { LayoutAreaContext, type LayoutArea } from './layout/layout-context.tsx'
export {
  LayoutContent,
  LayoutFooter,
  LayoutHeader,
  type LayoutContentProps,
  type LayoutFooterProps,
  type LayoutHeaderProps,
} from './layout/layout-slots.tsx'
export { Layout, type LayoutProps } from './layout/layout.tsx'
export { rtlStyles } from './layout/rtl-styles.ts'
export { Section, type SectionProps, type SectionVariant } from './layout/section.tsx'
export type { Length, SpacingStep } from './layout/spacing.ts'
export { Stack, type StackAlignment, type StackProps } from './layout/stack.tsx'
export {
  hasInteractiveAncestor,
  useClickableContainer,
  type ClickableContainerOptions,
} from './list/clickable-container.ts'
export { ItemContent, type ItemContentProps } from './list/item-content.tsx'
export { Item, type ItemDensity, type ItemProps } from './list/item.tsx'
export { computeTargetAndRel } from './list/link-target.ts'
export { ListContext, type ListSettings } from './list/list-context.ts'
export { ListItem, type ListItemProps } from './list/list-item.tsx'
export { List, type ListProps } from './list/list.tsx'
export { useScrollOverflow } from './scroll/use-scroll-overflow.ts'
export {
  useScrollableArea,
  type ScrollableAreaOptions,
  type ScrollAxis,
} from './scroll/use-scrollable-area.ts'
export {
  useWindowedRows,
  type ListPart,
  type WindowedRows,
  type WindowedRowsOptions,
} from './controls/windowing/use-windowed-rows.ts'
export { Divider, type DividerProps } from './controls/divider/divider.tsx'

// What floats above the page
export { useDialogContext, type DialogContextValue } from './dialog/dialog-context.ts'
export { Dialog, type DialogProps, type DialogPurpose } from './dialog/dialog.tsx'
export { AlertDialog, type AlertDialogProps } from './controls/alert-dialog/alert-dialog.tsx'
export { Popover, type PopoverProps } from './popover/popover.tsx'
export {
  usePopover,
  usePopover as usePopoverImplementation,
  type PopoverOptions,
} from './popover/use-popover.tsx'
export { Tooltip, type TooltipProps } from './tooltip/tooltip.tsx'
export { useAnnounce } from './tooltip/use-announce.ts'
export { useTooltip, type TooltipBinding, type TooltipOptions } from './tooltip/use-tooltip.tsx'
export { LayerDepthProvider, useLayerDepth, useLayerDismissal } from './layers/dismissal.ts'
export { useKeepLayerOpenProps } from './layers/keep-open.ts'
export { useLayer, type AnchoredLayerProps, type FixedLayerProps, type Layer } from './layers/layer.tsx'
export { getDialogDirection, resolveDialogPositionOffsets } from './layers/position.ts'
export type { LayerAlignment, LayerPlacement } from './layers/position.ts'
export { useScrollLock } from './layers/scroll-lock.ts'
export { isImeKeyEvent, isTextComposing, isTopmostLayer } from './layers/stack.ts'

// Menus
export { ContextMenu, type ContextMenuProps } from './controls/dropdown/context-menu.tsx'
export type { DropdownMenuProps } from './controls/dropdown/dropdown-menu-props.ts'
export { DropdownMenu } from './controls/dropdown/dropdown-menu.tsx'
export { DropdownMenuSubMenu, type DropdownMenuSubMenuProps } from './controls/dropdown/dropdown-sub-menu.tsx'
export { renderDropdownItems } from './controls/dropdown/render-dropdown-items.tsx'
export { resolveMenuWidth } from './controls/dropdown/resolve-menu-width.ts'
export { useMenuHover, type MenuHoverOptions } from './controls/dropdown/use-menu-hover.ts'
export { useMenuOverflow } from './controls/dropdown/use-menu-overflow.ts'
export { DropdownMenuDivider } from './controls/menu/dropdown-menu-divider.tsx'
export { DropdownMenuItem, type DropdownMenuItemProps } from './controls/menu/dropdown-menu-item.tsx'
export {
  DropdownMenuRadioGroup,
  DropdownMenuRadioGroupContext,
  DropdownMenuRadioItem,
  type DropdownMenuRadioGroupProps,
  type DropdownMenuRadioItemProps,
} from './controls/menu/dropdown-menu-radio.tsx'
export { DropdownMenuContext, type DropdownMenuSettings } from './controls/menu/menu-context.ts'
export type { MenuItemData } from './controls/menu/menu-items.ts'
export type { BottomSheetProps } from './controls/sheet/bottom-sheet-props.ts'
export { BottomSheet } from './controls/sheet/bottom-sheet.tsx'
export {
  BottomSheetSwitcher,
  type BottomSheetSwitcherProps,
} from './controls/sheet-switcher/bottom-sheet-switcher.tsx'

// What the author fills in
export {
  fieldIds,
  joinIds,
  type FieldStatusDescriptor,
  type FieldStatusVariant,
} from './controls/field/field-ids.ts'
export { FieldLabel, type FieldLabelProps } from './controls/field/field-label.tsx'
export { FieldStatus, type FieldStatusProps } from './controls/field/field-status.tsx'
export { Field, type FieldProps } from './controls/field/field.tsx'
export { inputBox, type InputBoxOptions } from './controls/field/input-box.ts'
export { renderInputClearButton } from './controls/field/input-clear-button.tsx'
export { useInputGroup } from './controls/field/input-group-context.ts'
export { InputGroup, InputGroupText, type InputGroupProps } from './controls/field/input-group.tsx'
export { useDisabledMessage } from './controls/field/use-disabled-message.tsx'
export { TextInput, type TextInputProps } from './controls/text-input/text-input.tsx'
export { TextArea, type TextAreaProps } from './controls/text-area/text-area.tsx'
export { NumberInput, type NumberInputProps } from './controls/number-input/number-input.tsx'
export {
  CommandPaletteInput,
  type CommandPaletteInputProps,
} from './controls/command-palette/command-palette-input.tsx'
export { FormLayoutContext, type FormLayout } from './input/form-layout-context.ts'
export { useIndicatorFocusRing } from './input/indicator-focus-ring.ts'
export { useInputContainer, type InputContainerOptions } from './input/input-container.ts'
export { useResolvedRequired } from './input/resolved-required.ts'
export {
  useInputStatusIcon,
  type InputStatus,
  type InputStatusIconOptions,
  type InputStatusType,
} from './input/use-input-status-icon.tsx'

// What the author chooses
export { CheckboxInput, type CheckboxInputProps } from './controls/checkbox/checkbox-input.tsx'
export { CheckboxListItem, type CheckboxListItemProps } from './controls/checkbox/checkbox-list-item.tsx'
export { CheckboxList, type CheckboxListProps } from './controls/checkbox/checkbox-list.tsx'
export { RadioListItem, type RadioListItemProps } from './controls/radio/radio-list-item.tsx'
export { RadioList, type RadioListProps } from './controls/radio/radio-list.tsx'
export { Switch, type SwitchProps } from './controls/switch/switch.tsx'
export { Slider, type SliderProps } from './controls/slider/slider.tsx'
export {
  SegmentedControlItem,
  type SegmentedControlItemProps,
} from './controls/segmented-control/segmented-control-item.tsx'
export {
  SegmentedControl,
  type SegmentedControlProps,
} from './controls/segmented-control/segmented-control.tsx'
export { TabList, type TabListProps } from './controls/tabs/tab-list.tsx'
export { Tab, type TabProps } from './controls/tabs/tab.tsx'
export { PanelSearchInput, type PanelSearchInputProps } from './controls/selector/panel-search-input.tsx'
export { Selector, type SelectorProps } from './controls/selector/selector.tsx'
export { useCombobox, type ComboboxOptions } from './controls/selector/use-combobox.ts'
export { useSelectedItemOffset } from './controls/selector/use-selected-item-offset.ts'
export { useSelectorPresentation } from './controls/selector/use-selector-presentation.ts'
export { MultiSelector, type MultiSelectorProps } from './controls/multi-selector/multi-selector.tsx'
export { useMultiCombobox, type MultiComboboxOptions } from './controls/multi-selector/use-multi-combobox.ts'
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
  type SelectorOptionProps,
} from './controls/options/selector-option.tsx'
export { useHighlightedOptionScroll } from './controls/options/use-highlighted-option-scroll.ts'
export {
  useAdaptivePresentation,
  type ListPresentation,
} from './controls/presentation/use-adaptive-presentation.ts'
export { useFocusReturnVisibility } from './controls/presentation/use-focus-return-visibility.ts'
export { CheckIndicator } from './controls/indicator/check-indicator.tsx'
export { CheckboxIndicator } from './controls/indicator/checkbox-indicator.tsx'
export type { IndicatorProps, IndicatorState } from './controls/indicator/indicator-props.ts'
export { indicatorScope } from './controls/indicator/indicator-scope.stylex.ts'
export { RadioIndicator } from './controls/indicator/radio-indicator.tsx'
export { useIndicator, type IndicatorKind } from './controls/indicator/use-indicator.ts'

// What only shows something, or opens it
export { ClickableCard, type ClickableCardProps } from './controls/clickable-card/clickable-card.tsx'
export { EmptyState, type EmptyStateProps } from './controls/empty-state/empty-state.tsx'
export type { ProgressBarVariant } from './controls/feedback/progress-bar-fill.ts'
export { ProgressBar, type ProgressBarProps } from './controls/feedback/progress-bar.tsx'
export { Progress } from './controls/feedback/progress.tsx'
export { defaultCellRenderer } from './controls/table/cell-text.ts'
export {
  pixel,
  proportional,
  resolveColumnWidths,
  type Column,
  type ColumnWidth,
} from './controls/table/columns.ts'
export { generateColumns } from './controls/table/generate-columns.ts'
export type { PluginRecord, TablePlugin } from './controls/table/plugins.ts'
export {
  Table,
  TableBody,
  TableHeader,
  TableInner,
  type DataTableProps,
  type TableProps,
} from './controls/table/table.tsx'
export {
  TableCell,
  TableHeaderCell,
  type TableCellProps,
  type TableHeaderCellProps,
} from './controls/table-cells/table-cell.tsx'
export {
  toContextMenuOptions,
  wrapInTableContextMenu,
  type TableAction,
  type TableActions,
} from './controls/table-cells/table-context-menu.tsx'
export { TableContext, useTableContext, type TableSettings } from './controls/table-cells/table-context.ts'
export { TableRow, type TableRowProps } from './controls/table-cells/table-row.tsx'
export {
  TableScrollWrapper,
  type TableScrollWrapperProps,
} from './controls/table-cells/table-scroll-wrapper.tsx'
export { Badge, type BadgeProps, type BadgeVariant } from './controls/token/badge.tsx'
export { Token, type TokenProps } from './controls/token/token.tsx'

// For components of a page's own
export { useEntryAnimation, type EntryAnimation } from './hooks/entry-animation.ts'
export { mergeProps, mergeTwoProps, type KitStyles, type StyledProps } from './hooks/merge-props.ts'
export { mergeRefs, useMergedRefs } from './hooks/merge-refs.ts'
export { getObserver, observeResize, unobserveResize } from './hooks/resize.ts'
export { SizeProvider, useSize, type ControlSize } from './hooks/size.ts'
export { isFocusable, isVisiblyFocusable } from './focus/focusable.ts'
export { focusOutlineProps, focusOutlineStyles, makeFocusOutlineProps } from './focus/outline.ts'
export { useFocusTrap, type FocusTrapOptions } from './focus/use-focus-trap.ts'
export { useListFocus, type ListFocusOptions } from './focus/use-list-focus.ts'
export { getInteractionModality, useInteractionModalityTracking } from './interaction/modality.ts'
export {
  isActionTrigger,
  useTouchTrigger,
  type TouchTriggerMode,
  type TouchTriggerOptions,
} from './interaction/touch-trigger.ts'
export {
  CommandPaletteContext,
  useCommandPaletteContext,
  type CommandPalette,
} from './keyboard/command-palette-context.ts'
export { Kbd, type KbdProps } from './keyboard/kbd.tsx'
export { isApplePlatform, isPrintableCharacter, shouldDeferToCaret } from './keyboard/keys.ts'
export {
  useKeyboardHint,
  type KeyboardHint,
  type KeyboardHintOptions,
} from './keyboard/use-keyboard-hint.tsx'
export { useTypeahead, type Typeahead, type TypeaheadOptions } from './keyboard/use-typeahead.ts'
