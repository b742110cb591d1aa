import {
  countCharacters,
  isSkillSlug,
  REFERENCE_DESCRIPTION_MAX_CHARS,
  SKILL_BODY_MAX_CHARS,
  SKILL_DESCRIPTION_MAX_CHARS,
  type SkillReferenceText,
} from '../../../../shared/skills/index.ts'
import type { MessageKey } from '../../../shell/index.ts'
import {
  isEmptyDocument,
  MAIN,
  projectSkillDocuments,
  type SkillFields,
  type SkillTextPart,
} from './skill-fields.ts'

/** What is wrong with the parts of a text. */
export type TextFaults = Partial<Record<SkillTextPart, MessageKey>>

type Text = Omit<SkillReferenceText, 'name'>

const checkText = ({ description, bodyMarkdown }: Text): TextFaults => ({
  ...(description.trim() === '' && { description: 'settings.skills.editor.errorDescription' }),
  ...(bodyMarkdown.trim() === '' && { bodyMarkdown: 'settings.skills.editor.errorMarkdown' }),
  ...(countCharacters(bodyMarkdown.trim()) > SKILL_BODY_MAX_CHARS && {
    bodyMarkdown: 'settings.skills.editor.errorMarkdownLong',
  }),
})

/** Every request tells the assistant of each skill, so what it says of itself is short. */
export const checkSkillText = (text: Text): TextFaults => ({
  ...checkText(text),
  ...(countCharacters(text.description.trim()) > SKILL_DESCRIPTION_MAX_CHARS && {
    description: 'settings.skills.editor.errorDescriptionLong',
  }),
})

/** How the name of a reference looks while it is still being written, when it is too early to say what is wrong. */
export const markOfName = (name: string) =>
  name !== '' && !isSkillSlug(name.trim()) ? { type: 'error' as const } : undefined

/** `all` are the references among which its name must be the only one. */
export function checkReference(
  reference: SkillReferenceText,
  all: readonly SkillReferenceText[],
): TextFaults {
  const name = reference.name.trim()
  const isTwice = all.filter((other) => other.name.trim() === name).length > 1
  return {
    ...checkText(reference),
    // The assistant could change nothing in it.
    ...(countCharacters(reference.description.trim()) > REFERENCE_DESCRIPTION_MAX_CHARS && {
      description: 'settings.skills.references.errorDescriptionLong',
    }),
    ...(isTwice && { name: 'settings.skills.references.errorTwice' }),
    ...(!isSkillSlug(name) && { name: 'settings.skills.editor.errorName' }),
  }
}

/** By the id of the text; one that is as it should be is missing. */
export function checkSkillFields(fields: SkillFields): Record<string, TextFaults> {
  const written = projectSkillDocuments(fields).filter((text) => text.id === MAIN || !isEmptyDocument(text))
  const references = written.slice(1)
  return Object.fromEntries(
    written
      .map(
        (text) =>
          [text.id, text.id === MAIN ? checkSkillText(text) : checkReference(text, references)] as const,
      )
      .filter(([, faults]) => Object.keys(faults).length > 0),
  )
}
