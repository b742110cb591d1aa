import { useRef, useTransition, type MouseEvent } from 'react'

interface ButtonClickOptions {
  isDisabled: boolean
  isInterruptible: boolean
  onClick?: (event: MouseEvent<HTMLElement>) => void
  clickAction?: (event: MouseEvent<HTMLElement>) => void | Promise<void>
}

/**
 * Guards a button against running its action twice. Cancelling the default action also holds back a form's
 * submission, which a disabled-looking but focusable button would otherwise still start.
 */
export function useButtonClick({ isDisabled, isInterruptible, onClick, clickAction }: ButtonClickOptions) {
  const isRunning = useRef(false)
  const [isPending, startTransition] = useTransition()

  function handleClick(event: MouseEvent<HTMLElement>) {
    if (isDisabled || (isRunning.current && !isInterruptible)) {
      event.preventDefault()
      return
    }
    onClick?.(event)
    if (!clickAction || event.defaultPrevented) return
    isRunning.current = true
    startTransition(async () => {
      try {
        await clickAction(event)
      } finally {
        isRunning.current = false
      }
    })
  }

  return { handleClick, isPending }
}
