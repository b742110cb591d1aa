import { useEffect, useState } from 'react'
import { useAgentRunRegistry } from '../runs/index.ts'
import { messageLeftOnItsWay, settle } from './unsent.ts'

/**
 * The page before this one may have ended while it was sending. Where the message has arrived, its words are not offered
 * again, or the author would send them twice; otherwise they go back to the field. Answers whether that is still open.
 */
export function useMessageLeftOnItsWay(sessionId: string, onSent: () => void): boolean {
  const registry = useAgentRunRegistry()
  const [messageId] = useState(() => messageLeftOnItsWay(sessionId))
  const [isOpen, setOpen] = useState(messageId !== undefined)
  useEffect(() => {
    if (messageId === undefined) return
    const hasArrived = () => registry.getSnapshot(sessionId).messages.some(({ id }) => id === messageId)
    void registry
      .ensureSession(sessionId)
      .then(hasArrived, () => false)
      .then((isSent) => {
        settle(sessionId, isSent)
        setOpen(false)
        if (isSent) onSent()
      })
    // Once: whatever is sent from here on tells by itself what has become of it.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [])
  return isOpen
}
