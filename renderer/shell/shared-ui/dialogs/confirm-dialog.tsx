import { type ReactNode, useEffect, useId, useRef } from 'react'
import {
  Button,
  Dialog,
  Heading,
  Icon,
  Layout,
  LayoutContent,
  LayoutFooter,
  Text,
} from '../../../kit/index.ts'
import { ErrorState } from '../states/error-state.tsx'

interface ConfirmDialogProps {
  open: boolean
  title: string
  description?: ReactNode
  confirmLabel: string
  cancelLabel: string
  /** Further choices, between the description and the buttons. */
  children?: ReactNode
  /** Something is still missing before it can be confirmed. */
  disabled?: boolean
  pending?: boolean
  /** Why the last attempt failed; the dialog stays open for another. */
  error?: ReactNode
  onConfirm: () => void
  onCancel: () => void
  /** Wide enough for a list of what goes. */
  isWide?: boolean
  className?: string
}

/**
 * Asks before something is destroyed. It opens on the button that does nothing, cannot be left while the work
 * runs, and takes one confirmation for each attempt, however fast somebody presses.
 */
export function ConfirmDialog({
  open,
  title,
  description,
  confirmLabel,
  cancelLabel,
  children,
  disabled = false,
  pending = false,
  error,
  onConfirm,
  onCancel,
  isWide = false,
  className,
}: ConfirmDialogProps) {
  const titleId = useId()
  const descriptionId = useId()
  const isConfirmed = useRef(false)
  useEffect(() => {
    // Also when an attempt has ended: a failed one may be tried again.
    if (!open || !pending) isConfirmed.current = false
  }, [open, pending])

  const confirm = () => {
    if (isConfirmed.current) return
    isConfirmed.current = true
    onConfirm()
  }
  return (
    <Dialog
      isOpen={open}
      role="alertdialog"
      purpose={pending ? 'required' : 'form'}
      width={isWide ? 560 : 400}
      aria-labelledby={titleId}
      aria-describedby={description ? descriptionId : undefined}
      aria-busy={pending}
      onOpenChange={() => {
        if (!pending) onCancel()
      }}
      className={className}
    >
      <Layout
        content={
          <LayoutContent className="flex flex-col gap-4">
            <div className="flex gap-3">
              <span
                aria-hidden="true"
                className="flex size-8 shrink-0 items-center justify-center rounded-(--radius-element) bg-(--color-error-muted) text-(--color-text-error)"
              >
                <Icon icon="warning" />
              </span>
              <div className="flex min-w-0 flex-col gap-1 pt-0.5 wrap-anywhere">
                <Heading level={2} id={titleId}>
                  {title}
                </Heading>
                {description && (
                  <Text id={descriptionId} color="secondary">
                    {description}
                  </Text>
                )}
              </div>
            </div>
            {children}
            {error && <ErrorState>{error}</ErrorState>}
          </LayoutContent>
        }
        footer={
          <LayoutFooter>
            <div className="flex flex-wrap justify-end gap-2">
              <Button
                variant="ghost"
                size="sm"
                label={cancelLabel}
                data-autofocus=""
                isDisabled={pending}
                onClick={onCancel}
              />
              <Button
                variant="destructive"
                size="sm"
                label={confirmLabel}
                isLoading={pending}
                isDisabled={disabled}
                onClick={confirm}
              />
            </div>
          </LayoutFooter>
        }
      />
    </Dialog>
  )
}
