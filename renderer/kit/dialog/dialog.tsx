import * as stylex from '@stylexjs/stylex'
import { useId, useMemo, type HTMLAttributes, type Ref } from 'react'
import { mergeProps, type StyledProps } from '../hooks/merge-props.ts'
import { useMergedRefs } from '../hooks/merge-refs.ts'
import { overlayReset } from '../layers/overlay-reset.ts'
import { resolveDialogPositionOffsets, type DialogPosition } from '../layers/position.ts'
import { uniformContainer } from '../layout/container.ts'
import { toCssLength, type Length, type SpacingStep } from '../layout/spacing.ts'
import { themeProps } from '../theme/theme-props.ts'
import { color, duration, layout, radius, shadow, spacing } from '../tokens.stylex.ts'
import { DialogContext } from './dialog-context.ts'
import { ModalDialog } from './modal-dialog.tsx'

/** What a dialog is for decides how it can be left: "info" by Escape and by a press outside it, "form" by
 * Escape alone, so that a stray click loses no text, "required" only by its own buttons. */
type DialogPurpose = 'info' | 'form' | 'required'

export interface DialogProps extends StyledProps, Omit<HTMLAttributes<HTMLElement>, 'className' | 'style'> {
  isOpen: boolean
  /** Called with false when the author wants to leave. */
  onOpenChange?: (isOpen: boolean) => void
  /** Draws the dialog where it stands in the page, without holding focus or the page. */
  isInline?: boolean
  purpose?: DialogPurpose
  /** Numbers are CSS pixels. */
  width?: Length
  maxHeight?: Length
  /** Away from the middle of the window. */
  position?: DialogPosition
  /** Absent, the theme's padding of dialogs. */
  padding?: SpacingStep
  ref?: Ref<HTMLElement>
}

const STILL = '@media (prefers-reduced-motion: reduce)'
const enter = stylex.keyframes({
  from: {
    opacity: 0,
    transform: `translate(var(--_dialog-from-x, 0px), var(--_dialog-from-y, ${spacing[2]}))`,
  },
})
const fade = stylex.keyframes({ from: { opacity: 0 } })

const styles = stylex.create({
  surface: {
    backgroundColor: color.backgroundPopover,
    borderRadius: radius.page,
    borderStyle: 'none',
    boxShadow: shadow.high,
    boxSizing: 'border-box',
    color: color.textPrimary,
    display: 'flex',
    flexDirection: 'column',
    maxWidth: `calc(100vw - ${spacing[8]})`,
    overflow: 'auto',
    width: layout.dialogWidthSm,
  },
  inWindow: {
    // Until it is shown it would lie in the page, and a field that asks for the focus would scroll there.
    display: { default: 'none', ':is([open])': 'flex' },
    animationDuration: duration.medium,
    animationName: { default: enter, [STILL]: 'none' },
    animationTimingFunction: layout.easeStandard,
    maxHeight: `calc(100dvh - ${spacing[8]})`,
    '::backdrop': {
      animationDuration: duration.medium,
      animationName: { default: fade, [STILL]: 'none' },
      backgroundColor: layout.overlayScrim,
    },
  },
  // Nothing lies below it, so a line takes the place of the shadow.
  inPage: {
    borderColor: color.border,
    borderStyle: 'solid',
    borderWidth: layout.borderWidth,
    boxShadow: 'none',
    maxWidth: '100%',
  },
  width: (width: string) => ({ width }),
  maxHeight: (maxHeight: string) => ({ maxHeight: `min(${maxHeight}, 100dvh - ${spacing[8]})` }),
  blockPosition: (top: string, bottom: string) => ({ bottom, marginBlock: spacing[0], top }),
  inlinePosition: (start: string, end: string) => ({
    insetInlineEnd: end,
    insetInlineStart: start,
    marginInline: spacing[0],
  }),
})

/** A question, a form or a notice that stands over the page, or in it with `isInline`. */
export function Dialog({ isOpen, ...props }: DialogProps) {
  return isOpen ? <OpenDialog {...props} /> : null
}

function OpenDialog({
  onOpenChange,
  isInline = false,
  purpose = 'form',
  width,
  maxHeight,
  position,
  padding,
  xstyle,
  className,
  style,
  role = isInline ? 'group' : 'dialog',
  ref,
  ...attributes
}: Omit<DialogProps, 'isOpen'>) {
  const titleId = useId()
  const mergedRef = useMergedRefs(ref)
  const context = useMemo(() => ({ isInline, titleId }), [isInline, titleId])
  const props = {
    ...attributes,
    ref: mergedRef,
    role,
    'aria-labelledby': attributes['aria-labelledby'] ?? (attributes['aria-label'] ? undefined : titleId),
    ...mergeProps(
      themeProps('dialog', { purpose, inline: isInline ? 'inline' : null }),
      stylex.props(
        !isInline && overlayReset.base,
        styles.surface,
        uniformContainer('dialog', padding),
        isInline ? styles.inPage : styles.inWindow,
        width !== undefined && styles.width(toCssLength(width)),
        maxHeight !== undefined && styles.maxHeight(toCssLength(maxHeight)),
        position && positionStyles(position),
        xstyle,
      ),
      className,
      style,
    ),
  }
  return (
    <DialogContext value={context}>
      {isInline ? (
        <div {...props} />
      ) : (
        <ModalDialog {...props} purpose={purpose} onCloseRequest={() => onOpenChange?.(false)} />
      )}
    </DialogContext>
  )
}

/** On an axis without a given edge the dialog stays in the middle. */
function positionStyles(position: DialogPosition) {
  const { top, bottom, insetInlineStart, insetInlineEnd } = resolveDialogPositionOffsets(position)
  const isSet = (...edges: unknown[]) => edges.some((edge) => edge !== undefined)
  return [
    isSet(position.top, position.bottom) && styles.blockPosition(top, bottom),
    isSet(position.start, position.end) && styles.inlinePosition(insetInlineStart, insetInlineEnd),
  ]
}
