import { useNavigate } from '@tanstack/react-router'
import type { AiAgentTaskReference } from '../../../shared/assistant/index.ts'
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { beginMessage, useAiAssistantStore } from '../../assistant/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'

interface EntryInput {
  projectId: string
  reference: AiAgentTaskReference
  /** For the author to send. */
  prompt: string
  /** The message field has it. */
  onTaken?: () => void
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
    open: ({ projectId, reference, prompt, onTaken }: EntryInput) => {
      if (!projects.some(({ id }) => id === projectId)) return
      // Wherever the author comes from, the conversation is about that novel.
      useAiAssistantStore.getState().setExplicitScopeIntent(true)
      // Only once that page is there: the message field beside this one would take the text, and go with its pane.
      void navigate({ to: '/ai-assistant' }).then(() =>
        beginMessage(prompt, { scopeType: 'project', projectId }, { references: [reference], onTaken }),
      )
    },
  }
}
