import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'

const SHOWN_MS = 1600

/** What starts a skill, to be put into a message. */
export function CommandChip({ command }: { command: string }) {
  const { t } = useTranslation()
  const [copiedAt, setCopiedAt] = useState<number>()
  useEffect(() => {
    if (copiedAt === undefined) return
    const timer = setTimeout(() => setCopiedAt(undefined), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [copiedAt])
  const copy = async () => {
    await navigator.clipboard.writeText(`/${command}`)
    setCopiedAt(Date.now())
  }
  return (
    <Button
      size="sm"
      label={`/${command}`}
      className="font-(family-name:--font-family-code)"
      icon={copiedAt === undefined ? Copy : Check}
      tooltip={t('novel.settings.skills.commandCopy')}
      onClick={() => void copy().catch(() => {})}
    />
  )
}
