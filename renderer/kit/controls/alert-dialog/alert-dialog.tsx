/*
 * Builds a confirmation out of the kit's dialog, a heading, an optional description and two
 * buttons. It keeps no open state of its own: cancelling reports false through onOpenChange, the
 * action goes to onAction, and the owner decides what follows. The screen width only changes how
 * the two buttons are arranged, not what they do.
 */
import * as stylex from '@stylexjs/stylex'
import { useId, type MouseEvent, type ReactNode } from 'react'
import { Button, type ButtonVariant } from '../../button/button.tsx'
import { Dialog, type DialogProps } from '../../dialog/dialog.tsx'
import { isShown } from '../../hooks/is-shown.ts'
import { mergeProps } from '../../hooks/merge-props.ts'
import { LayoutContent, LayoutFooter } from '../../layout/layout-slots.tsx'
import { Layout } from '../../layout/layout.tsx'
import { Stack } from '../../layout/stack.tsx'
import { useTranslator } from '../../messages/provider.tsx'
import { Heading } from '../../text/heading.tsx'
import { Text } from '../../text/text.tsx'
import { useMediaQuery } from '../../theme/root/media-query.ts'
import { themeProps } from '../../theme/theme-props.ts'
import { spacing } from '../../tokens.stylex.ts'

interface AlertDialogProps extends Omit<DialogProps, 'title' | 'purpose' | 'children'> {
  title: string
  description?: ReactNode
  cancelLabel?: string
  actionLabel: string
  actionVariant?: ButtonVariant
  /**
   * Shows the action button as loading, which makes it ignore clicks. The cancel button stays
   * usable meanwhile.
   */
  isActionLoading?: boolean
  /** Does not close the dialog: the owner closes it once the work is done, or keeps it to say what failed. */
  onAction?: (event: MouseEvent<HTMLElement>) => void
}

/** Below this width the two buttons stand one above the other. */
const SMALL_SCREEN = '(max-width: 640px)'

const styles = stylex.create({
  // What is about to be deleted is called as its author called it.
  question: { overflowWrap: 'anywhere' },
  description: { marginBlockStart: spacing[2] },
  stacked: { width: '100%' },
})

/** Asks before something that cannot be taken back. It opens on the button that does nothing. */
export function AlertDialog({
  isInline = false,
  onOpenChange,
  title,
  description,
  cancelLabel,
  actionLabel,
  actionVariant = 'destructive',
  isActionLoading = false,
  onAction,
  width = 400,
  className,
  ...props
}: AlertDialogProps) {
  const translate = useTranslator()
  // Ties the dialog's accessible name to the visible heading, so the two cannot differ.
  const titleId = useId()
  const descriptionId = useId()
  const isSmall = useMediaQuery(SMALL_SCREEN)
  // False on wider screens, where the buttons keep their natural width.
  const buttonStyle = isSmall && styles.stacked

  // Both layouts use the same Stack in the same place but in opposite order. The keys let React
  // tell the buttons apart when the width crosses 640 pixels; matched by position, one button
  // would take over the other's state.
  const cancel = (
    <Button
      key="cancel"
      variant="ghost"
      label={cancelLabel ?? translate('@velmor.alertDialog.cancel')}
      data-autofocus=""
      onClick={() => onOpenChange?.(false)}
      xstyle={buttonStyle}
    />
  )
  // The handler is passed as a plain click, not as a click action, so the button does not track
  // the work itself and looks busy only while the owner says so.
  const action = (
    <Button
      key="action"
      variant={actionVariant}
      label={actionLabel}
      isLoading={isActionLoading}
      onClick={onAction}
      xstyle={buttonStyle}
    />
  )
  // The caller's props are spread first, so the purpose, the role and the labelling set here win
  // over them. Inline, it is a group instead of an alert dialog. The description is referenced
  // only when it is drawn, since the id would otherwise point at nothing.
  return (
    <Dialog
      {...props}
      isInline={isInline}
      onOpenChange={onOpenChange}
      width={width}
      purpose="form"
      role={isInline ? 'group' : 'alertdialog'}
      aria-labelledby={titleId}
      aria-describedby={isShown(description) ? descriptionId : undefined}
      {...mergeProps(themeProps('alert-dialog'), undefined, className)}
    >
      <Layout
        content={
          <LayoutContent xstyle={styles.question}>
            <Heading level={2} id={titleId}>
              {title}
            </Heading>
            {isShown(description) && (
              <Text id={descriptionId} color="secondary" display="block" xstyle={styles.description}>
                {description}
              </Text>
            )}
          </LayoutContent>
        }
        footer={
          <LayoutFooter>
            {isSmall ? (
              <Stack gap={2} hAlign="stretch" wrap="nowrap">
                {action}
                {cancel}
              </Stack>
            ) : (
              <Stack direction="horizontal" gap={2} hAlign="end" wrap="wrap">
                {cancel}
                {action}
              </Stack>
            )}
          </LayoutFooter>
        }
      />
    </Dialog>
  )
}
