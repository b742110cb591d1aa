/*
 * Feeds the pet with the assistant's run summaries and turns what is picked on it into navigation:
 * a session opens in the assistant, anything else leads to its entry on the notifications page.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { useAiAssistantStore, useOpenSession, useRunSummaries } from './assistant/index.ts'
import { ConnectedPet } from './pet/index.ts'
import { usePaneWidthsStore } from './shell/index.ts'

/** The pet, with the assistant's answers that it tells of. */
export function AwakeCompanion() {
  const navigate = useNavigate()
  const openSession = useOpenSession()
  const isPaneOpen = useAiAssistantStore(({ isOpen }) => isOpen)
  // The rail's width is kept free only while the pane is open beside another page; otherwise the
  // pet gets 0.
  const isOnPage = useLocation({ select: ({ pathname }) => pathname === '/ai-assistant' })
  const paneWidth = usePaneWidthsStore(({ assistantRailWidth }) => assistantRailWidth)
  return (
    <ConnectedPet
      runs={useRunSummaries()}
      reservedRight={isPaneOpen && !isOnPage ? paneWidth : 0}
      onOpen={(target) => {
        if (target.kind === 'session') void openSession(target.sessionId)
        else void navigate({ to: '/notifications', search: { notification: target.id } })
      }}
      onSettings={() => void navigate({ to: '/settings', search: { tab: 'general' } })}
    />
  )
}
