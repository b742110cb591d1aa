import type { ReactNode } from 'react'
import { Dialog } from '../../../kit/index.ts'

interface FullWindowDialogProps {
  isOpen: boolean
  label: string
  children: ReactNode
}

/** Takes the place of the whole page, and of every dialog that is open, until its owner takes it away. */
export function FullWindowDialog({ isOpen, label, children }: FullWindowDialogProps) {
  return (
    <Dialog
      isOpen={isOpen}
      purpose="required"
      aria-label={label}
      padding={0}
      // The page is gone at once, while what takes its place fades in.
      className="h-dvh max-h-none w-dvw max-w-none rounded-none bg-(--color-background-surface) backdrop:animate-none backdrop:bg-(--color-background-surface)"
    >
      {children}
    </Dialog>
  )
}
