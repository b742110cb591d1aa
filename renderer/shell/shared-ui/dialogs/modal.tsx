import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  Button,
  Dialog,
  type DialogProps,
  isImeKeyEvent,
  useModalDialogs,
  useOverlayContainer,
} from '../../../kit/index.ts'

export interface ModalProps extends Omit<DialogProps, 'title' | 'isOpen' | 'onOpenChange' | 'width'> {
  /** Its accessible name; what the author sees as a title stands among the children. */
  title: string
  onClose: () => void
  size?: 'sm' | 'md' | 'lg' | 'xl' | 'viewport'
  /** Names the close button; without it there is none. */
  closeLabel?: string
  /** False while leaving would lose something: then nothing closes it but its owner. */
  dismissible?: boolean
  dismissOnOutside?: boolean
}

/**
 * A dialog that is open for as long as it is mounted. Where pages are shown inside a preview, the environment
 * says that dialogs are not modal, and this one then covers the preview instead of the window.
 */
export function Modal({
  title,
  onClose,
  children,
  size = 'sm',
  closeLabel,
  dismissible = true,
  dismissOnOutside = true,
  className,
  maxHeight = 'calc(100dvh - 2rem)',
  ...dialog
}: ModalProps) {
  const isModal = useModalDialogs()
  useFocusReturn()
  const requestClose = () => {
    if (dismissible) onClose()
  }
  const purpose = !dismissible ? 'required' : dismissOnOutside ? 'info' : 'form'

  const content = (
    <Dialog
      data-slot="dialog-content"
      data-size={size}
      aria-label={title}
      {...dialog}
      isOpen
      isInline={!isModal}
      purpose={purpose}
      onOpenChange={requestClose}
      width={size === 'viewport' ? 'calc(100dvw - 2rem)' : `var(--dialog-width-${size})`}
      maxHeight={isModal ? maxHeight : '100%'}
      padding={0}
      className={className}
    >
      <div className="relative flex min-h-0 grow flex-col overflow-y-auto p-6">
        {children}
        {closeLabel !== undefined && (
          <Button
            variant="ghost"
            isIconOnly
            icon="close"
            label={closeLabel}
            isDisabled={!dismissible}
            onClick={requestClose}
            className="absolute end-4 top-4"
          />
        )}
      </div>
    </Dialog>
  )
  if (isModal) return content
  return (
    <CoveringLayer
      title={title}
      onPressOutside={dismissOnOutside ? requestClose : undefined}
      onEscape={requestClose}
    >
      {content}
    </CoveringLayer>
  )
}

interface CoveringLayerProps {
  title: string
  onPressOutside: (() => void) | undefined
  onEscape: () => void
  children: ReactNode
}

/** Stands in for the browser's own dialog layer inside a preview. */
function CoveringLayer({ title, onPressOutside, onEscape, children }: CoveringLayerProps) {
  const container = useOverlayContainer()
  const layer = useRef<HTMLDivElement>(null)
  useEffect(() => layer.current?.focus({ preventScroll: true }), [])
  const handleEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isImeKeyEvent(event)) return
    event.stopPropagation()
    event.preventDefault()
    onEscape()
  }
  const drawn = (
    <div
      ref={layer}
      role="dialog"
      aria-label={title}
      tabIndex={-1}
      onKeyDownCapture={handleEscape}
      onPointerDown={(event) => {
        if (event.target === event.currentTarget) onPressOutside?.()
      }}
      className="absolute inset-0 z-10 flex items-center justify-center bg-(--overlay-scrim) p-4 outline-none"
    >
      {children}
    </div>
  )
  return container ? createPortal(drawn, container) : drawn
}

/** Leads the focus back to where it was before the modal, unless that is gone. */
function useFocusReturn() {
  // Read while drawing: the dialog inside takes the focus before any effect of ours could look.
  const [opener] = useState(() => document.activeElement)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
      queueMicrotask(() => {
        if (isMounted.current || !(opener instanceof HTMLElement) || !opener.isConnected) return
        opener.focus({ preventScroll: true })
      })
    }
  }, [opener])
}
