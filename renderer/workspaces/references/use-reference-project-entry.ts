import { useNavigate } from '@tanstack/react-router'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { useAiAssistantStore } from '../../assistant/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'

interface EntryInput {
  projectId: string
  reference: AiAgentTaskReference
  /** For the author to send. */
  prompt: string
}

const NONE: readonly ProjectRecord[] = []

/** The way of a template or report into one of the author's novels: a conversation there that points at it. */
export function useReferenceProjectEntry() {
  const navigate = useNavigate()
  const { value, error, isLoading, refresh } = useRead('novels to enter', () => quillVane.listProjects(), {
    shows: ['novels'],
  })
  const failed = error !== undefined && !isLoading
  const loading = isLoading && value === undefined
  const projects = failed ? NONE : (value ?? NONE)
  return {
    projects,
    loading,
    failed,
    retry: () => void refresh(),
    open: ({ projectId, reference, prompt }: EntryInput) => {
      if (!projects.some(({ id }) => id === projectId)) return
      const assistant = useAiAssistantStore.getState()
      assistant.requestNewDraft({ scopeType: 'project', projectId })
      // Wherever the author comes from, the conversation is about that novel.
      assistant.setExplicitScopeIntent(true)
      assistant.openAssistantWithComposerPrefill(prompt, { references: [reference] })
      void navigate({ to: '/ai-assistant' })
    },
  }
}
