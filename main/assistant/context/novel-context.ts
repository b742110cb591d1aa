import { getProject, getProjectInstructions } from '../../novel/index.ts'
import { fillCopy, MANUSCRIPT_LANGUAGE, assistantRuntimeCopy } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'

/** What stays the same for a turn: the novel that the conversation belongs to. Empty outside of novels. */
export function buildContextPrompt(
  connection: Connection,
  projectId: string | null,
  language: NarrativeLanguage,
): string {
  const project = projectId && getProject(connection, projectId)
  if (!project) return ''
  const copy = assistantRuntimeCopy[language]
  const { title, genre, status, estimatedWordCount, description } = project
  const rules = getProjectInstructions(connection, project.id)?.content.trim()
  const label = {
    title,
    genre: genre || copy.customGenre,
    status,
    words: estimatedWordCount || copy.notSetWords,
  }
  return [
    'Application context snapshot (not a new author request):',
    '',
    copy.projectContextHeader,
    fillCopy(copy.projectLabel, label),
    fillCopy(MANUSCRIPT_LANGUAGE, { language: project.language }),
    description.trim() && copy.outlineLabel + description.trim(),
    rules && copy.rulesLabel + rules,
  ]
    .filter((line, index) => line || index === 1)
    .join('\n')
}
