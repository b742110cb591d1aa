export { mergeProps, mergeTwoProps, type KitStyles, type StyledProps } from './hooks/merge-props.ts'
export { mergeRefs, useMergedRefs } from './hooks/merge-refs.ts'
export { getObserver, observeResize, unobserveResize } from './hooks/resize.ts'
export { SizeProvider, useSize, type ControlSize } from './hooks/size.ts'
export { focusOutlineProps, focusOutlineStyles, makeFocusOutlineProps } from './focus/outline.ts'
export { useListFocus, type ListFocusOptions } from './focus/use-list-focus.ts'
export { LayerDepthProvider, useLayerDepth, useLayerDismissal } from './layers/dismissal.ts'
export { isImeKeyEvent, isTextComposing, isTopmostLayer } from './layers/stack.ts'
export { useScrollLock } from './layers/scroll-lock.ts'
export { useKeepLayerOpenProps } from './layers/keep-open.ts'
export { getInteractionModality, useInteractionModalityTracking } from './layers/modality.ts'
export { getDialogDirection, resolveDialogPositionOffsets } from './layers/position.ts'
export { Button, type ButtonProps, type ButtonVariant } from './button/button.tsx'
export { useInteractiveRole } from './button/interactive-role.ts'
export { createLinkWithTo, LinkProvider, useLinkComponent } from './button/link.tsx'
export { overlayStyles } from './button/overlay.ts'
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
export { Heading, type HeadingProps } from './text/heading.tsx'
export { Text, type TextProps, type TextSize, type TextType } from './text/text.tsx'
export type { HeadingLevel, TextColor, TextWeight } from './text/text-styles.ts'
export { useTruncation } from './text/use-truncation.ts'
export { VisuallyHidden, type VisuallyHiddenProps } from './text/visually-hidden.tsx'
export { useLayer, type AnchoredLayerProps, type FixedLayerProps, type Layer } from './layers/layer.tsx'
export type { LayerAlignment, LayerPlacement } from './layers/position.ts'
export { useFocusTrap, type FocusTrapOptions } from './focus/use-focus-trap.ts'
export { isFocusable, isVisiblyFocusable } from './focus/focusable.ts'
export { Tooltip, type TooltipProps } from './tooltip/tooltip.tsx'
export { useAnnounce } from './tooltip/use-announce.ts'
export { useTooltip, type TooltipBinding, type TooltipOptions } from './tooltip/use-tooltip.tsx'
export { useEntryAnimation, type EntryAnimation } from './hooks/entry-animation.ts'
export { Popover, type PopoverProps } from './popover/popover.tsx'
export { usePopover, usePopover as usePopoverImplementation, type PopoverOptions } from './popover/use-popover.tsx'
export * from './messages/index.ts'
export * from './theme/index.ts'
export { useDialogContext, type DialogContextValue } from './dialog/dialog-context.ts'
export { Dialog, type DialogProps, type DialogPurpose } from './dialog/dialog.tsx'
