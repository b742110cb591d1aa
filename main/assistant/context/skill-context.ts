import { skillLine } from '../../../shared/skills/index.ts'
import {
  estimateTokensFromText,
  type ModelProviderCredential,
  resolveWorkloadCredential,
} from '../../models/index.ts'
import { getProjectInstructions } from '../../novel/index.ts'
import { fillCopy, SKILL_COPY } from '../../prompts/index.ts'
import type { Connection, NarrativeLanguage } from '../../runtime/index.ts'
import {
  type CommandSkill,
  listSessionCommands,
  resolveTurnSkills,
  type TurnSkills,
} from '../../skills/index.ts'
import { getActiveAgentCommand, readRunTurnContext } from '../record/index.ts'
import { roomForNovel } from './model-room.ts'

/** The skill that a slash and this name start in a conversation. */
export function findCommandSkill(
  connection: Connection,
  { projectId, novelId }: Pick<Turn, 'projectId' | 'novelId'>,
  name: string,
  language: NarrativeLanguage,
): CommandSkill | undefined {
  const scopeType = projectId === null ? 'global' : 'project'
  return listSessionCommands(connection, { scopeType, novelId }, language).find(
    (skill) => skill.name === name,
  )
}

interface Turn {
  runId: string
  sessionId: string
  /** The conversation's own novel. */
  projectId: string | null
  /** The one that it writes, which it may also have made. */
  novelId: string | null
  language: NarrativeLanguage
}

/**
 * What the skills of a turn are: those that are on, what the novel has taken on, and the one that its author began with, or
 * that the conversation has followed since. One outside of novels also has the skills of the novel that it has made.
 */
export function readTurnSkills(
  connection: Connection,
  { runId, sessionId, projectId: ownId, novelId, language }: Turn,
): TurnSkills & { command: string | undefined } {
  const { enabledSkillNames = [], commandInvocation } = readRunTurnContext(connection, runId) ?? {}
  const active = commandInvocation ? null : getActiveAgentCommand(connection, sessionId)
  const followed =
    active && findCommandSkill(connection, { projectId: ownId, novelId }, active.name, language)
  const skillsIn = (projectId: string | null) =>
    resolveTurnSkills(connection, {
      agent: projectId === null ? 'general' : 'writing',
      enabledSkillNames,
      invokedCommandSkillId: (commandInvocation ?? followed)?.skillId ?? null,
      language,
      projectId,
    })
  const own = skillsIn(ownId)
  const command = commandInvocation?.slug
  if (novelId === ownId) return { ...own, command }
  const inNovel = skillsIn(novelId)
  const names = new Set(own.advertised.map(({ name }) => name))
  const advertised = [...own.advertised, ...inNovel.advertised.filter(({ name }) => !names.has(name))]
  return { ...inNovel, advertised, command }
}

/** Each style as a whole or not at all, the oldest first. */
export function buildStyleContext(
  styles: TurnSkills['styles'],
  language: NarrativeLanguage,
  maxTokens: number,
): { text: string; tokens: number } {
  if (styles.length === 0) return { text: '', tokens: 0 }
  const copy = SKILL_COPY[language]
  const { shown, leftOut, tokens } = fitStyles(styles, maxTokens)
  const texts = shown.map(({ name, body }) => `${fillCopy(copy.style, { name })}\n${body}`)
  const text = [
    ...(texts.length > 0 ? [copy.stylesHeader, ...texts] : []),
    ...(leftOut.length > 0 ? [fillCopy(copy.leftOut, { names: leftOut.join(', ') })] : []),
  ].join('\n\n')
  return { text, tokens }
}

/**
 * The novel's ways of writing for whoever asks a model outside of conversations. It has no tool to load what has no room:
 * that is left out.
 */
export function buildBoundStyleSkillBlock(
  connection: Connection,
  projectId: string,
  { credential, language }: { credential: ModelProviderCredential; language: NarrativeLanguage },
): string {
  const { styles } = resolveTurnSkills(connection, { agent: 'writing', language, projectId })
  const room = roomForStyles(connection, projectId, roomForNovel(credential))
  return buildStyleContext(fitStyles(styles, room).shown, language, room).text
}

function fitStyles(styles: TurnSkills['styles'], maxTokens: number) {
  let tokens = 0
  const shown: TurnSkills['styles'] = []
  const leftOut: string[] = []
  for (const style of styles) {
    const size = estimateTokensFromText(style.body)
    if (tokens + size > maxTokens) {
      leftOut.push(style.name)
      continue
    }
    tokens += size
    shown.push(style)
  }
  return { shown, leftOut, tokens }
}

/** Of a novel's styles those that a conversation with the author's usual model has to load. */
export function findStylesLeftOut(
  connection: Connection,
  projectId: string,
  styles: TurnSkills['styles'],
): string[] {
  const credential = styles.length > 0 && resolveWorkloadCredential(connection, 'daily_driver')
  if (!credential) return []
  return fitStyles(styles, roomForStyles(connection, projectId, roomForNovel(credential))).leftOut
}

/** The writing rules come first. */
export function roomForStyles(connection: Connection, projectId: string | null, maxTokens: number): number {
  const rules = (projectId && getProjectInstructions(connection, projectId)?.content) ?? ''
  return maxTokens - Math.min(estimateTokensFromText(rules), maxTokens)
}

export function buildSkillList(
  { advertised, command }: Pick<ReturnType<typeof readTurnSkills>, 'advertised' | 'command'>,
  language: NarrativeLanguage,
): string {
  if (advertised.length === 0) return ''
  const copy = SKILL_COPY[language]
  return [
    copy.header,
    ...advertised.map(({ name, description }) => skillLine(name, description)),
    ...(command ? [fillCopy(copy.command, { name: command })] : []),
  ].join('\n')
}
