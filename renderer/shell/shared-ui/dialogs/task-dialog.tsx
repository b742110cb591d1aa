import type { ReactNode } from 'react'
import {
  Button,
  Dialog,
  DialogHeader,
  type DialogProps,
  Layout,
  LayoutContent,
  LayoutFooter,
} from '../../../kit/index.ts'

interface TaskDialogProps extends Omit<DialogProps, 'title' | 'width' | 'maxHeight'> {
  title: ReactNode
  description?: ReactNode
  /** Before the title: an icon, a small cover. */
  startContent?: ReactNode
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** Names the close button; without it there is none. */
  closeLabel?: string
  /** Where a guided tour finds the close button. */
  closeTour?: string
  footer?: ReactNode
}

/** A dialog in which the author does one thing: its title, the thing, and what ends it. */
export function TaskDialog({
  title,
  description,
  startContent,
  size = 'sm',
  closeLabel,
  closeTour,
  footer,
  children,
  ...dialog
}: TaskDialogProps) {
  return (
    <Dialog {...dialog} width={`var(--dialog-width-${size})`} maxHeight="85dvh">
      <Layout
        header={
          <DialogHeader
            title={title}
            subtitle={description}
            startContent={startContent}
            endContentEdgeCompensation="all"
            endContent={
              closeLabel === undefined ? undefined : (
                <Button
                  variant="ghost"
                  isIconOnly
                  icon="close"
                  label={closeLabel}
                  data-tour={closeTour}
                  isDisabled={dialog.purpose === 'required'}
                  onClick={() => dialog.onOpenChange?.(false)}
                />
              )
            }
          />
        }
        content={<LayoutContent className="dialog-middle @container">{children}</LayoutContent>}
        footer={footer === undefined ? undefined : <LayoutFooter>{footer}</LayoutFooter>}
      />
    </Dialog>
  )
}
