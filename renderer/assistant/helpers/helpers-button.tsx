/*
 * Shows an icon button whose popover lists the helpers of one conversation, and shows nothing
 * while there are none. The list comes from `useHelpers` and is parted by `isAtWork`. Each line
 * gets a callback that closes the popover again.
 */
import { Bot } from 'lucide-react'
import { useState } from 'react'
import { Button, Popover } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { HelperLine } from './helper-line.tsx'
import { isAtWork } from './helper-status.tsx'
import { useHelpers } from './use-helpers.ts'

/** All helpers of a conversation, those at work first. */
export function HelpersButton({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Until the first read is over this is empty too, so the button stays away meanwhile.
  const helpers = useHelpers(sessionId) ?? []
  if (helpers.length === 0) return null
  // Both filters keep the given order: with b and d at work, a, b, c, d becomes b, d, a, c.
  const inOrder = [...helpers.filter(isAtWork), ...helpers.filter((helper) => !isAtWork(helper))]
  const label = t('ai.assistant.subagent.directoryTitle')
  return (
    <Popover
      label={label}
      isOpen={isOpen}
      onOpenChange={setOpen}
      placement="below"
      alignment="end"
      width={320}
      content={
        <ul className="flex max-h-[50vh] flex-col gap-2 overflow-y-auto p-3">
          {inOrder.map((helper) => (
            <li key={helper.id}>
              <HelperLine helper={helper} onOpen={() => setOpen(false)} />
            </li>
          ))}
        </ul>
      }
    >
      <Button variant="ghost" size="sm" isIconOnly icon={Bot} label={label} />
    </Popover>
  )
}
