/*
 * Turns a rewrite request into the two texts that a model is sent: a system prompt on how to
 * write, and a user prompt with the task, the passage and what surrounds it. Both are built as
 * lists in a fixed order from which falsy parts are dropped, so a part without content leaves
 * neither a header nor a gap. The wording follows the language of the project. A project or
 * chapter that can't be found ends in a refusal instead of a prompt.
 */
import { parsedJson } from '../../shared/json.ts'
import { manuscriptCountsWords, type ProjectRecord } from '../../shared/novel/index.ts'
import type { RewriteRequest } from '../../shared/rewriting/index.ts'
import { localWordCount, placeBetweenWords } from '../../shared/text/index.ts'
import { buildBoundStyleSkillBlock } from '../assistant/index.ts'
import { refusal } from '../ipc/index.ts'
import type { ModelProviderCredential, NovelTextStreamInput } from '../models/index.ts'
import { getProject, getProjectInstructions } from '../novel/index.ts'
import { ENGLISH_GENRES, fillCopy, REWRITE_COPY } from '../prompts/index.ts'
import {
  assistantRuntimeLanguage,
  type Connection,
  type NarrativeLanguage,
  SETTING_KEYS,
  statement,
} from '../runtime/index.ts'
import { readSurroundings, type Surroundings } from './surroundings.ts'

/** The story in short; an author may have written all of it down there. */
const OVERVIEW_CHARS = 3000

/** What a model is told to write a passage anew: how this novel is written, then the passage and what it speaks of. */
export function buildRewritePrompts(
  connection: Connection,
  request: RewriteRequest,
  credential: ModelProviderCredential,
): Pick<NovelTextStreamInput, 'systemPrompts' | 'messages'> {
  const project = getProject(connection, request.projectId)
  if (!project) throw refusal('gone', `Project does not exist: ${request.projectId}`)
  const language = assistantRuntimeLanguage(project.language)
  const styles = buildBoundStyleSkillBlock(connection, request.projectId, { credential, language })
  const rules = [
    getProjectInstructions(connection, request.projectId)?.content.trim(),
    readWritingPreferences(connection, request.projectId),
  ]
    .filter(Boolean)
    .join('\n')
  const surroundings = readSurroundings(connection, request)
  const description = project.description.trim()
  const overview = description.slice(0, placeBetweenWords(description, OVERVIEW_CHARS))
  return {
    systemPrompts: [buildSystemPrompt(project, language, { request, rules, styles })],
    messages: [{ role: 'user', content: buildUserPrompt(request, language, { overview, ...surroundings }) }],
  }
}

/** Those of the novel before those of all. Earlier versions have stored some as JSON, others as they are. */
function readWritingPreferences(connection: Connection, projectId: string): string {
  const key = SETTING_KEYS.writingPreferences
  const read = statement(connection, 'SELECT value_json FROM user_settings WHERE key = ?').pluck()
  // A row for the project hides the general one even if its value is an empty string, since ??
  // passes over null and undefined alone.
  const text = (read.get(`${key}:${projectId}`) ?? read.get(key) ?? '') as string
  const stored = parsedJson(text)
  // What can't be parsed is old plain text and counts as it stands, as "Short paragraphs." does.
  if (stored === undefined) return text.trim()
  if (typeof stored === 'string') return stored.trim()
  // Objects and arrays are told as JSON. A bare number, boolean or null says nothing about style
  // and becomes '', which drops the line from the rules.
  return typeof stored === 'object' && stored !== null ? JSON.stringify(stored) : ''
}

function buildSystemPrompt(
  project: ProjectRecord,
  language: NarrativeLanguage,
  { request, rules, styles }: { request: RewriteRequest; rules: string; styles: string },
): string {
  const copy = REWRITE_COPY[language]
  // The unit of length comes from the manuscript's own language, while the wording comes from the
  // language the assistant runs in.
  const countsWords = manuscriptCountsWords(project.language)
  const genre = language === 'zh-CN' ? project.genre : ENGLISH_GENRES[project.genre]
  return [
    ...copy.role,
    genre && copy.genre + genre,
    rules && copy.rules + rules,
    fillCopy(copy.length, {
      ...lengthOf(request, countsWords),
      unit: copy.units[countsWords ? 'words' : 'characters'],
    }),
    styles,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * The range a version should fall into. Six words to shorten give 4 to 6, as 6 * 0.6 = 3.6 is
 * rounded; an empty count still gives at least 1.
 */
function lengthOf({ operation, userInstruction, selectedText }: RewriteRequest, countsWords: boolean) {
  const count = localWordCount(selectedText)
  const least = Math.max(1, Math.round(count * 0.6))
  if (operation === 'shorten') return { count, least, most: Math.max(1, count) }
  // A few words that are to say more, or something else, become a sentence or two.
  const isFree = operation === 'expand' || userInstruction.trim() !== ''
  // The least upper bound. Two words to polish may become 4, but with an instruction 30; from 16
  // words on, doubling exceeds that 30 and decides.
  const room = !isFree ? 2 : countsWords ? 30 : 150
  return {
    count,
    least: operation === 'expand' ? Math.max(1, count) : least,
    most: Math.max(room, count * 2),
  }
}

function buildUserPrompt(
  request: RewriteRequest,
  language: NarrativeLanguage,
  known: Surroundings & { overview: string },
): string {
  const copy = REWRITE_COPY[language]
  const { operation, userInstruction, variationHint, privacy } = request
  // A flag that is missing counts as consent; only an explicit false holds the surrounding prose
  // back. The search for assets applies the same test, and the two must agree.
  const hasAround = privacy?.includeSummaries !== false
  const { volume, chapter, excerpts, assets, relations, memories, userMemories, events } = known
  const [open, close] = copy.brackets
  // Gives '' for an empty text, and so does the list below for no lines, so that a header never
  // stands alone.
  const block = (header: string, text: string) => text && `${header}\n${text}`
  const list = (header: string, lines: readonly string[]) =>
    block(header, lines.map((line) => `- ${line}`).join('\n'))
  const plan = (header: string, { title, summary }: Surroundings['chapter']) =>
    (title || summary) && header + [title, summary].filter(Boolean).join(copy.colon)
  // A custom rewrite has no operation line: the author's instruction says what to do.
  return [
    operation !== 'custom' && copy.operation + copy.operations[operation],
    userInstruction.trim() && copy.instruction + userInstruction.trim(),
    variationHint && copy.variation + copy.variations[variationHint],
    block(copy.selection, request.selectedText),
    hasAround && block(copy.before, request.beforeContext),
    hasAround && block(copy.after, request.afterContext),
    block(copy.overview, known.overview),
    plan(copy.volumePlan, volume),
    plan(copy.chapterPlan, chapter),
    list(
      copy.excerpts,
      excerpts.map(({ title, text }) => `${title}: ${text}`),
    ),
    list(
      copy.assets,
      assets.map(({ name, setting, detail }) => {
        // The detail stands in brackets after the setting, as in "An: no notes yet (would never:
        // beg)". Without a detail this is '' and adds nothing.
        const more = detail && open + copy.details[detail.kind] + detail.text + close
        return `${name}: ${setting || copy.noSetting}${more}`
      }),
    ),
    list(
      copy.relations,
      relations.map(({ source, target, what }) => `${source} -> ${target}: ${what}`),
    ),
    list(copy.memories, memories),
    list(copy.userMemories, userMemories),
    list(
      copy.events,
      events.map(({ name, summary, time }) => `[${time ?? copy.noTime}] ${name}: ${summary}`),
    ),
  ]
    .filter(Boolean)
    .join('\n\n')
}
