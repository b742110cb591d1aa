import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { isOtherScreen } from './screens.ts'
import { mainArea } from './use-page-scroll.ts'

/** When what had the keyboard went with the last page, the next page has it: its keys scroll, and Tab enters it. */
export function usePageFocus(): void {
  const router = useRouter()
  useEffect(
    () =>
      router.subscribe('onRendered', (move) => {
        const { activeElement } = document
        if (
          !isOtherScreen(router, move) ||
          (activeElement !== document.body && !activeElement?.matches(':disabled'))
        )
          return
        mainArea()?.focus({ preventScroll: true })
      }),
    [router],
  )
}
