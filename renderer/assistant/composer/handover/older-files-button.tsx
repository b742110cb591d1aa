/*
 * Renders a toggle for showsOlder, which lives in the handover and decides whether HandoverStrip
 * lists files that aren't new.
 */
import { Paperclip } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import type { Handover } from './use-handover.ts'

/** Shows the files that the conversation has from before, if there are any. */
export function OlderFilesButton({ handover }: { handover: Handover }) {
  const { files, showsOlder, setShowsOlder } = handover
  const older = files.filter(({ isNew }) => !isNew).length
  const { t } = useTranslation()
  // This stays below the hook call: React needs the same hooks in each render, also when the count
  // changes to or from zero.
  if (older === 0) return null
  return (
    <Button
      variant="ghost"
      size="sm"
      isIconOnly
      icon={Paperclip}
      label={t('ai.assistant.attachments.older', { count: older })}
      aria-pressed={showsOlder}
      onClick={() => setShowsOlder(!showsOlder)}
    />
  )
}
