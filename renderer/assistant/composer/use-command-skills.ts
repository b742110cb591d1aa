import { useMemo } from 'react'
import type { AssistantScope } from '../../../shared/assistant/index.ts'
import { quillVane, toContentLocale, useRead, useTranslation } from '../../shell/index.ts'
import type { InvocableCommand } from '../message/index.ts'

const NONE: readonly never[] = []

/** The skills that a message of this conversation can begin with. */
export function useCommandSkills({ scopeType }: AssistantScope): readonly InvocableCommand[] {
  const { lang } = useTranslation()
  const locale = toContentLocale(lang)
  const { value: skills = NONE } = useRead(
    `commands ${scopeType} ${locale}`,
    () => quillVane.listInvocableCommands({ scopeType, locale }),
    { shows: ['skills'] },
  )
  return useMemo(
    () => skills.map((skill) => ({ ...skill, displayName: skill.displayName ?? skill.name })),
    [skills],
  )
}
