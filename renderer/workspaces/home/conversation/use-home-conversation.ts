import { useNavigate } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import { isCompactCommand, NoModelError, startConversation } from '../../../assistant/index.ts'
import { useAction, useTranslation } from '../../../shell/index.ts'
import { readHomeDraft, useHomeDraft } from '../home-drafts.ts'

/** Sends what the author asks from the home page, and goes where the answer comes. */
export function useHomeConversation() {
  const { t, lang } = useTranslation()
  const navigate = useNavigate()
  const [conversation, setConversation] = useHomeDraft('quillVane_firstQuestion')
  const [lacksModel, setLacksModel] = useState(false)
  const sessionId = useRef<string>(undefined)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const sending = useAction(async () => {
    if (isCompactCommand(conversation))
      throw Object.assign(new Error(t('dashboard.compose.compact')), { forAuthor: true })
    const session = (sessionId.current ??= crypto.randomUUID())
    try {
      await startConversation({ sessionId: session, content: conversation.trim(), language: lang })
    } catch (error) {
      if (!(error instanceof NoModelError)) throw error
      setLacksModel(true)
      return
    }
    sessionId.current = undefined
    // What was typed since stays for the next one.
    if (readHomeDraft('quillVane_firstQuestion') === conversation) setConversation('')
    if (isShown.current) await navigate({ to: '/ai-assistant', search: { session } })
  }, 'dashboard.compose.failed')

  return {
    text: conversation,
    onChange: (text: string) => {
      sending.clearError()
      setLacksModel(false)
      setConversation(text)
    },
    send: () => {
      if (conversation.trim() !== '' && !sending.isPending) void sending.run()
    },
    isPending: sending.isPending,
    error: sending.error,
    lacksModel,
  }
}
