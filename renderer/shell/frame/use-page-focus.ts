import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'

/** When what had the keyboard went with the last page, the next page has it: its keys scroll, and Tab enters it. */
export function usePageFocus(): void {
  const router = useRouter()
  useEffect(
    () =>
      router.subscribe('onRendered', ({ pathChanged }) => {
        const { activeElement } = document
        if (!pathChanged || (activeElement !== document.body && !activeElement?.matches(':disabled'))) return
        document
          .querySelector<HTMLElement>('[data-app-main-scroll-container]')
          ?.focus({ preventScroll: true })
      }),
    [router],
  )
}
