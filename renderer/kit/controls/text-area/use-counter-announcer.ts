import { useCallback, useEffect, useRef } from 'react'
import { useTranslator } from '../../messages/provider.tsx'
import { useAnnounce } from '../../tooltip/use-announce.ts'

/** From this share of the limit on the counter warns, to the eye and to the ear. */
export const WARNING_SHARE = 0.8

const PAUSE_MS = 1000

/** Says how much room is left, once the author pauses and only when it is getting short. */
export function useCounterAnnouncer(maxLength: number | undefined) {
  const announce = useAnnounce()
  const translate = useTranslator()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  return useCallback(
    (text: string) => {
      clearTimeout(timer.current)
      if (maxLength === undefined || text.length < maxLength * WARNING_SHARE) return
      const message = translate('@velmor.textArea.characterCount', { count: text.length, maxLength })
      timer.current = setTimeout(() => announce(message), PAUSE_MS)
    },
    [announce, translate, maxLength],
  )
}
