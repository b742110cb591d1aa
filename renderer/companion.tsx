import { useLocation, useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { useAiAssistantStore, useOpenSession, useRunSummaries } from './assistant/index.ts'
import { ConnectedPet, followPetOfOtherWindows, usePaneWidthsStore, usePetStore } from './shell/index.ts'

/** The writing pet, once the author has switched it on. */
export function Companion() {
  useState(() => usePetStore.getState().restorePet())
  useEffect(followPetOfOtherWindows, [])
  return usePetStore(({ preferences }) => preferences.enabled) && <AwakeCompanion />
}

function AwakeCompanion() {
  const navigate = useNavigate()
  const openSession = useOpenSession()
  const isPaneOpen = useAiAssistantStore(({ isOpen }) => isOpen)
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
