import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { getProject, getProjectInstructions } from '../../novel/index.ts'
import { fillCopy, MANUSCRIPT_LANGUAGE, assistantRuntimeCopy } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import { listImportantAssets } from '../../story/index.ts'

/** What stays the same for a turn: the novel that the conversation belongs to. Empty outside of novels. */
export function buildContextPrompt(
  connection: Connection,
  projectId: string | null,
  language: NarrativeLanguage,
): string {
  const project = projectId && getProject(connection, projectId)
  if (!project) return ''
  const [label, ...texts] = describeNovel(connection, project, language)
  return [
    'Application context snapshot (not a new author request):',
    '',
    assistantRuntimeCopy[language].projectContextHeader,
    label,
    fillCopy(MANUSCRIPT_LANGUAGE, { language: project.language }),
    ...texts,
  ].join('\n')
}

/** Another novel that the author points at, where no tool could read it; empty when it is gone. */
export function buildReferencedProjectContext(
  connection: Connection,
  projectId: string,
  language: NarrativeLanguage = 'zh-CN',
): string {
  const project = getProject(connection, projectId)
  if (!project) return ''
  const assets = listImportantAssets(connection, projectId, { limit: 10, least: 3, except: 'event' })
  return [
    `--- REFERENCE PROJECT: ${project.title} ---`,
    ...describeNovel(connection, project, language),
    ...(assets.length > 0 ? ['【核心角色与设定】:'] : []),
    ...assets.map(
      ({ name, type, importance, coreSetting }) =>
        `- ${name} (${type}, 重要度 ${importance}): ${coreSetting.trim() || '暂无设定'}`,
    ),
  ].join('\n')
}

/** One line of facts; then its overview and its rules, if it has any. */
function describeNovel(
  connection: Connection,
  { id, title, genre, status, estimatedWordCount, description }: ProjectRecord,
  language: NarrativeLanguage,
): string[] {
  const copy = assistantRuntimeCopy[language]
  const rules = getProjectInstructions(connection, id)?.content.trim()
  return [
    fillCopy(copy.projectLabel, {
      title,
      genre: genre || copy.customGenre,
      status,
      words: estimatedWordCount || copy.notSetWords,
    }),
    ...(description.trim() ? [copy.outlineLabel + description.trim()] : []),
    ...(rules ? [copy.rulesLabel + rules] : []),
  ]
}
