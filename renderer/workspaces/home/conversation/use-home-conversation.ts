/*
 * Turns a home page draft into the first message of a new conversation. Sending starts the
 * conversation, ends the draft and then opens the assistant's page with that session. A missing
 * model is kept as a state of its own, apart from other errors, and both come out as trouble.
 */
import { useNavigate } from '@tanstack/react-router'
import { useRef, useState } from 'react'
import { isCompactCommand, NoModelError, startConversation } from '../../../assistant/index.ts'
import {
  errorForAuthor,
  requireSignedInAccount,
  useAction,
  useIsMounted,
  useTranslation,
} from '../../../shell/index.ts'
import type { HomeDraft } from '../home-drafts.ts'

/** Sends to the assistant what was written on the home page, and goes where the answer comes. */
export function useHomeConversation(draft: HomeDraft, command = '') {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const [lacksModel, setLacksModel] = useState(false)
  // Outlives a failed attempt, so trying again uses the same session id. It is cleared after
  // success, and the next message gets a new one.
  const sessionId = useRef<string>(undefined)
  const isShown = useIsMounted()

  const { text } = draft
  const content = `${command} ${text.trim()}`.trim()
  const sending = useAction(async () => {
    if (isCompactCommand(content)) throw errorForAuthor(t('dashboard.compose.compact'))
    const session = (sessionId.current ??= crypto.randomUUID())
    try {
      await startConversation({ sessionId: session, content, language: lang })
    } catch (error) {
      if (!(error instanceof NoModelError)) throw error
      setLacksModel(true)
      return
    }
    sessionId.current = undefined
    // What was typed since stays for the next one.
    draft.end(text)
    // An author who has left the home page meanwhile is not pulled away to the conversation.
    if (isShown.current) await navigate({ to: '/ai-assistant', search: { session } })
  }, 'dashboard.compose.failed')

  return {
    text,
    onChange: (changed: string) => {
      sending.clearError()
      setLacksModel(false)
      draft.onChange(changed)
    },
    send: () => {
      // Blank text, a second send during the first and a missing sign-in all end here, before
      // anything starts.
      if (text.trim() !== '' && !sending.isPending && requireSignedInAccount()) void sending.run()
    },
    isPending: sending.isPending,
    trouble: lacksModel ? ('noModel' as const) : sending.error,
  }
}
