import { useMemo } from 'react'
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { quillVane, useRead, useTranslation } from '../../shell/index.ts'
import type { InvocableCommand } from '../message/index.ts'

const NONE: readonly never[] = []

/** The skills that a message of this conversation can begin with. */
export function useCommandSkills(sessionId: string, scope: AssistantScope): readonly InvocableCommand[] {
  const { lang: locale } = useTranslation()
  const projectId = scope.scopeType === 'project' ? scope.projectId : undefined
  const { value: skills = NONE } = useRead(
    `commands ${projectId ?? sessionId} ${locale}`,
    () => quillVane.listInvocableCommands({ ...scope, sessionId, locale }),
    // Outside of novels the conversation may make one, and write it.
    { shows: ['skills', 'novels'], projectId },
  )
  return useMemo(
    () => skills.map((skill) => ({ ...skill, displayName: skill.displayName ?? skill.name })),
    [skills],
  )
}
