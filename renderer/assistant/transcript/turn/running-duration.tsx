import { useEffect, useState } from 'react'
import { useTranslation } from '../../../shell/index.ts'

const secondsSince = (startedAt: number) => Math.max(0, Math.floor((Date.now() - startedAt) / 1000))

/** The clock of something that is under way. It is for the eye: nobody wants to hear every second. */
export function RunningDuration({ startedAt }: { startedAt: number }) {
  const { t } = useTranslation()
  const [seconds, setSeconds] = useState(() => secondsSince(startedAt))
  useEffect(() => {
    const timer = setInterval(() => setSeconds(secondsSince(startedAt)), 1000)
    return () => clearInterval(timer)
  }, [startedAt])
  return (
    <span aria-hidden="true" className="-ms-0.5 whitespace-nowrap tabular-nums">
      · {t('ai.assistant.work.seconds', { count: seconds })}
    </span>
  )
}
