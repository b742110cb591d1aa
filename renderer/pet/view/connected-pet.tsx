import { useState } from 'react'
import { outcomeKeys, useNotificationPage, useNotificationTitle, useTranslation } from '../../shell/index.ts'
import { usePetStore } from '../pet-store.ts'
import { derivePetStatus, listPetEvents, type PetRun, type PetTarget } from '../status.ts'
import { usePetReplyPreview } from './reply-preview.ts'
import { WritingPet } from './writing-pet.tsx'

interface ConnectedPetProps {
  runs: readonly PetRun[]
  /** The width at the window's right that belongs to others. */
  reservedRight: number
  onOpen: (target: PetTarget) => void
  onSettings: () => void
}

/** The pet, with what it has to tell of the assistant and of the notifications. */
export function ConnectedPet({ runs, ...props }: ConnectedPetProps) {
  const { t } = useTranslation()
  const titleOf = useNotificationTitle()
  const notifications = useNotificationPage(20).page?.items ?? []
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set())
  const keys = new Set(listPetEvents(runs, notifications).map(({ eventKey }) => eventKey))
  // A run that has gone on may ask again, and the author wants to hear of that.
  if ([...dismissed].some((key) => !keys.has(key)))
    setDismissed(new Set([...dismissed].filter((key) => keys.has(key))))

  const status = derivePetStatus(runs, notifications, dismissed)
  const saysAnything = usePetStore(
    ({ preferences: { bubbles, hideInFocus }, writingFocus }) => bubbles && !(hideInFocus && writingFocus),
  )
  const reply = usePetReplyPreview(status.completedRun, saysAnything)
  const { target } = status
  const notification =
    target?.kind === 'notification' ? notifications.find(({ id }) => id === target.id) : undefined
  const outcomeKey = notification && (outcomeKeys[notification.outcome] ?? 'notifications.updated')
  return (
    <WritingPet
      status={status}
      replyPreview={
        notification && outcomeKey
          ? `${titleOf(notification)} · ${t(outcomeKey, { count: notification.count })}`
          : reply
      }
      onDismiss={(eventKey) => setDismissed(new Set([...dismissed, eventKey]))}
      {...props}
    />
  )
}
