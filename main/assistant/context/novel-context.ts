import { manuscriptCountsWords, type ProjectRecord } from '../../../shared/novel/index.ts'
import { cutToTokens, estimateTokensFromText } from '../../models/index.ts'
import { getProject, getProjectInstructions } from '../../novel/index.ts'
import {
  assistantRuntimeCopy,
  ENGLISH_GENRES,
  fillCopy,
  MANUSCRIPT_LANGUAGE,
  OTHER_LENGTHS,
} from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import { getTypedDetail, listImportantAssets } from '../../story/index.ts'
import { type HandleScope, mentionObject } from '../calls/index.ts'
import { buildProjectMemoryContext, buildUserMemoryContext } from './memory-context.ts'
import { buildSkillList, buildStyleContext, type readTurnSkills, roomForStyles } from './skill-context.ts'

interface ContextOptions {
  /** The novel that the conversation is about. */
  projectId: string | null
  language: NarrativeLanguage
  /** The author's wishes for all novels are told, too. */
  hasGlobalMemory: boolean
  /** For the long texts of the novel together, and the ways of writing that it has taken on. */
  maxTokens: number
  /** Null where the model can't load any. */
  skills: ReturnType<typeof readTurnSkills> | null
}

/**
 * What stays the same for a turn: the author's wishes and the novel that the conversation is about. It runs in a write:
 * whatever it names gets its handle.
 */
export function buildContextPrompt(
  connection: Connection,
  scope: HandleScope,
  { projectId, language, hasGlobalMemory, maxTokens, skills }: ContextOptions,
): string {
  const styles = buildStyleContext(
    skills?.styles ?? [],
    language,
    roomForStyles(connection, projectId, maxTokens),
  )
  const blocks = [
    hasGlobalMemory && buildUserMemoryContext(connection, scope, language),
    projectId &&
      buildAssistantProjectContext(connection, scope, projectId, language, {
        maxTokens,
        styleTokens: styles.tokens,
      }),
    skills && buildSkillList(skills, language),
    styles.text,
  ].filter(Boolean)
  return blocks.length > 0
    ? ['Application context snapshot (not a new author request):', '', ...blocks].join('\n')
    : ''
}

interface NovelRoom {
  maxTokens: number
  /** Taken already by the ways of writing, which come before the overview. */
  styleTokens: number
}

const MOST_IMPORTANT = 5
const IMPORTANT = 3
/** All of them are named; these also say what they are. */
const DESCRIBED_CHARACTERS = 4
const DESCRIBED_LAWS = 6

function buildAssistantProjectContext(
  connection: Connection,
  scope: HandleScope,
  projectId: string,
  language: NarrativeLanguage,
  room: NovelRoom,
): string {
  const project = getProject(connection, projectId)
  if (!project) return ''
  const copy = assistantRuntimeCopy[language]
  const allCharacters = listImportantAssets(connection, projectId, {
    least: MOST_IMPORTANT,
    only: 'character',
  })
  const allLaws = listImportantAssets(connection, projectId, { least: IMPORTANT, only: 'rule' })
  // They are only named here: what a model wants to change it must have read.
  const named = [...allCharacters, ...allLaws].map(
    ({ id, name }) => `${mentionObject(connection, scope, 'asset', id)}: ${name}`,
  )
  const characters = allCharacters.slice(0, DESCRIBED_CHARACTERS)
  const laws = allLaws.slice(0, DESCRIBED_LAWS)
  const taboosOf = (id: string) => {
    const { type, detail } = getTypedDetail(connection, id, 'character')
    const taboos = type === 'character' && detail?.taboos?.trim()
    return taboos ? fillCopy(copy.protagonistTaboosSuffix, { taboos }) : ''
  }
  const [label, ...texts] = describeNovel(connection, project, language, room)
  return [
    copy.projectContextHeader,
    `Novel: ${mentionObject(connection, scope, 'project', projectId)}`,
    ...named,
    label,
    fillCopy(MANUSCRIPT_LANGUAGE, { language: project.language }),
    ...(manuscriptCountsWords(project.language) === (language === 'zh-CN') ? [OTHER_LENGTHS[language]] : []),
    ...texts,
    ...(characters.length > 0 ? [copy.protagonistHeader] : []),
    ...characters.map(
      ({ id, name, importance, coreSetting }) =>
        fillCopy(copy.protagonistItemLabel, { name, importance, setting: coreSetting.trim() || '—' }) +
        taboosOf(id),
    ),
    ...(laws.length > 0 ? [copy.worldRulesHeader] : []),
    ...laws.map(({ name, coreSetting }) =>
      fillCopy(copy.worldRuleItemLabel, { name, setting: coreSetting.trim() || '—' }),
    ),
    buildProjectMemoryContext(connection, scope, projectId, language, { anchored: false }),
  ]
    .filter(Boolean)
    .join('\n')
}

/** Another novel that the author points at, where no tool could read it; empty when it is gone. */
export function buildReferencedProjectContext(
  connection: Connection,
  projectId: string,
  language: NarrativeLanguage = 'zh-CN',
): string {
  const project = getProject(connection, projectId)
  if (!project) return ''
  const copy = assistantRuntimeCopy[language]
  const assets = listImportantAssets(connection, projectId, { limit: 10, least: IMPORTANT, except: 'event' })
  return [
    `--- REFERENCE PROJECT: ${project.title} ---`,
    ...describeNovel(connection, project, language),
    ...(assets.length > 0 ? [copy.assetsHeader] : []),
    ...assets.map(({ name, type, importance, coreSetting }) =>
      fillCopy(copy.assetItemLabel, { name, type, importance, setting: coreSetting.trim() || '—' }),
    ),
  ].join('\n')
}

/** One line of facts; then its overview and its rules, if it has any. The rules come first where not all has room. */
function describeNovel(
  connection: Connection,
  { id, title, genre, status, estimatedWordCount, description }: ProjectRecord,
  language: NarrativeLanguage,
  { maxTokens, styleTokens }: NovelRoom = { maxTokens: Number.POSITIVE_INFINITY, styleTokens: 0 },
): string[] {
  const copy = assistantRuntimeCopy[language]
  const instructions = getProjectInstructions(connection, id)?.content ?? ''
  const rules = beginningOf(instructions, maxTokens, copy.rulesContinued)
  const outline = beginningOf(description, maxTokens - rules.tokens - styleTokens, copy.outlineContinued)
  return [
    fillCopy(copy.projectLabel, {
      title,
      genre: (language === 'zh-CN' ? genre : ENGLISH_GENRES[genre]) || copy.customGenre,
      status,
      words: estimatedWordCount || copy.notSetWords,
    }),
    ...(outline.text ? [copy.outlineLabel + outline.text] : []),
    ...(rules.text ? [copy.rulesLabel + rules.text] : []),
  ]
}

/** With where to read on, as the document tools count. */
function beginningOf(
  document: string,
  maxTokens: number,
  continued: string,
): { text: string; tokens: number } {
  const unified = document.replace(/\r\n?/g, '\n')
  const text = unified.trim()
  const shown = cutToTokens(text, maxTokens)
  const tokens = estimateTokensFromText(shown)
  if (shown.length === text.length) return { text, tokens }
  const offset = unified.indexOf(text) + shown.length
  return { text: `${shown}\n${fillCopy(continued, { offset })}`, tokens }
}
