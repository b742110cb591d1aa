/*
 * Lets the general document tools find, read, check and write the text of a skill and of each of
 * its references. A path holds the id of the skill and, for a reference, its name; `skillAt` turns
 * it back into a skill that this agent can see. Reading serializes description and body into one
 * text and digests it with its path into a revision. Writing parses the new text, checks it
 * against the skill as it stands in the same transaction, and saves it through `updateAgentSkill`.
 * The last exports keep account of which references the model has seen in full.
 */
import { z } from 'zod'
import { toolInputSchema } from '../../../shared/assistant/tool-input/index.ts'
import {
  REFERENCE_DESCRIPTION_MAX_CHARS,
  SKILL_BODY_MAX_CHARS,
  SKILL_DESCRIPTION_MAX_CHARS,
  type SkillChange,
  type SkillDetail,
  type SkillReferenceText,
} from '../../../shared/skills/index.ts'
import { digestOf, DocumentError, noteShownText, readShownText } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  evaluateNewDescription,
  getAgentSkillById,
  listReferenceNames,
  updateAgentSkill,
} from '../../skills/index.ts'
import type { DocumentFamily, DocumentText } from '../documents/family.ts'
import { WRITING_GUIDE } from '../documents/formats.ts'
import { matchesLocator, placesAmongNamesakes } from '../documents/locators.ts'
import { documentPath, parseDocumentPath } from '../documents/paths.ts'
import {
  assertReferences,
  assertRoom,
  parseReferenceText,
  parseSkillText,
  serializeSkillText,
  type SkillText,
} from './package-text.ts'
import { isOwnSkill, listVisibleSkills } from './visible-skills.ts'

// Skills as documents. Each text stands for itself: a switch, or another text of the same skill, changes no revision.

export const skillPath = (id: string): string => documentPath('app', ['skills', id, 'SKILL.md'])
/**
 * The order of the segments matters: `skillAt` takes the id from place 1, and `referenceNameOf`
 * the name from place 3. The path of a skill has nothing at place 3, which is how the two kinds
 * are told apart.
 */
export const referencePath = (id: string, name: string): string =>
  documentPath('app', ['skills', id, 'references', `${name}.md`])

/**
 * The limit is for the whole text. The 10,000 characters beyond the longest body leave room for
 * the header, while the schema limits description and body each on their own.
 */
const FORMAT = {
  type: 'markdown',
  maxChars: SKILL_BODY_MAX_CHARS + 10_000,
} as const

const LINKS: Record<ToolScope['language'], string> = {
  'zh-CN': '相对链接只能指向同一技能里已有的 SKILL.md 或 references/名称.md。内置和市场技能只读。',
  'en-US':
    'Relative links lead only to the SKILL.md or a references/name.md that the same skill has. Skills that ship with the program or come from the marketplace are read only.',
}

const told = (language: ToolScope['language'], hint: string, example: string) => ({
  hint,
  example,
  guide: `${hint}\n${WRITING_GUIDE[language]}\n${LINKS[language]}`,
})

/** What the header and the text below it may hold. */
const schemaOf = (descriptionMaxChars: number) => ({
  frontmatter: toolInputSchema(z.strictObject({ description: z.string().min(1).max(descriptionMaxChars) })),
  body: toolInputSchema(z.string().min(1).max(SKILL_BODY_MAX_CHARS)),
})

export const skillTexts: DocumentFamily = {
  kind: 'skill',
  format: {
    ...FORMAT,
    texts: {
      'zh-CN': told(
        'zh-CN',
        `---，description 一行（${SKILL_DESCRIPTION_MAX_CHARS} 字符内，说清何时使用），---，然后 Markdown 正文（${SKILL_BODY_MAX_CHARS} 字符内）。名称和适用范围不写在文件里；增减参考资料用 manage_skill。`,
        '---\ndescription: 写信、信封、便条时使用。\n---\n先写笔迹，再写信上的字。',
      ),
      'en-US': told(
        'en-US',
        `---, a line "description: …" that says when to use it (up to ${SKILL_DESCRIPTION_MAX_CHARS} characters), ---, then Markdown (up to ${SKILL_BODY_MAX_CHARS}). Name and audience don't stand in the file; add and remove references with manage_skill.`,
        '---\ndescription: For letters, envelopes and notes.\n---\nFirst the hand, then what the letter says.',
      ),
    },
    schema: () => schemaOf(SKILL_DESCRIPTION_MAX_CHARS),
  },
  // Skills that are not the author's own turn up only when skills are asked for by kind. A search
  // that leaves the kind open finds just those that can be changed.
  find: (connection, scope, wanted) =>
    namedSkills(connection, scope)
      .filter(({ isOwn }) => wanted.kind === 'skill' || isOwn)
      .map(({ id, name, place }) => ({
        path: skillPath(id),
        locator: { kind: 'skill', name, filter: place },
      }))
      .filter(({ locator }) => matchesLocator(locator, wanted)),
  read: (scope, path) => scope.database.read((connection) => readText(connection, scope, path)),
  // Each `read` can be handed back as the arguments for reading that reference. It carries the
  // place of the skill among its namesakes, as the name alone may fit two skills.
  beside(connection, scope, path) {
    const { id, references } = skillAt(connection, scope, path)
    if (references.length === 0) return {}
    // There is a match, since `skillAt` has already made sure that the id is among the visible
    // skills from which `namedSkills` is built.
    const { name: skill, place } = namedSkills(connection, scope).find((named) => named.id === id)!
    return {
      references: references.map(({ name, description }) => ({
        name,
        description,
        read: { kind: 'skill-reference', name, filter: { skill, ...place } },
      })),
    }
  },
  check: changedSkill,
  // Works on the text as it is at the moment of writing. Time may have passed since `check`, so
  // `changedSkill` runs once more inside the commit and can still refuse.
  write: (scope, path, change) =>
    change.commit((connection) => {
      const now = readText(connection, scope, path)
      updateAgentSkill(connection, changedSkill(connection, scope, path, change.apply(now)))
      // Read again after the update, so that the revision belongs to what was saved rather than to
      // what was handed in.
      return { revision: readText(connection, scope, path).revision, details: { before: now.text } }
    }),
  artifact: ({ path, locator }) => ({
    kind: 'skill',
    id: parseDocumentPath(path).segments[1]!,
    title: locator.name,
  }),
}

export const skillReferences: DocumentFamily = {
  kind: 'skill-reference',
  format: {
    ...FORMAT,
    texts: {
      'zh-CN': told(
        'zh-CN',
        `---，description 一行（${REFERENCE_DESCRIPTION_MAX_CHARS} 字符内），---，然后 Markdown 正文（${SKILL_BODY_MAX_CHARS} 字符内）。文件名不变；增减参考资料用 manage_skill。`,
        '---\ndescription: 场景检查的详细例子。\n---\n# 例子\n\n描述角色目标、阻力与代价。',
      ),
      'en-US': told(
        'en-US',
        `---, a line "description: …" (up to ${REFERENCE_DESCRIPTION_MAX_CHARS} characters), ---, then Markdown (up to ${SKILL_BODY_MAX_CHARS}). The name of the file stays; add and remove references with manage_skill.`,
        '---\ndescription: Examples for a check of scenes.\n---\n# Examples\n\nWhat somebody wants, what is in the way, and what it costs.',
      ),
    },
    schema: () => schemaOf(REFERENCE_DESCRIPTION_MAX_CHARS),
  },
  // Goes through the names of references without loading their texts. Those of skills that this
  // agent can't see, or that the filter above dropped, have no entry in `filters` and fall out.
  find(connection, scope, wanted) {
    const skills = namedSkills(connection, scope).filter(
      ({ isOwn }) => wanted.kind === 'skill-reference' || isOwn,
    )
    const filters = new Map(skills.map(({ id, name, place }) => [id, { skill: name, ...place }]))
    return listReferenceNames(connection)
      .filter(({ skillId }) => filters.has(skillId))
      .map(({ skillId, name }) => ({
        path: referencePath(skillId, name),
        locator: { kind: 'skill-reference', name, filter: filters.get(skillId) },
      }))
      .filter(({ locator }) => matchesLocator(locator, wanted))
  },
  read: (scope, path) => scope.database.read((connection) => readText(connection, scope, path)),
  // The way back from a reference: it names the skill that it belongs to, with the place that
  // tells it from its namesakes.
  beside(connection, scope, path) {
    const { id, name, description } = skillAt(connection, scope, path)
    const filter = namedSkills(connection, scope).find((named) => named.id === id)!.place
    return { related: [{ name, description, read: { kind: 'skill', name, filter } }] }
  },
  check: changedReference,
  write: (scope, path, change) =>
    change.commit((connection) => {
      const now = readText(connection, scope, path)
      // Hands over the full list of references with one of them replaced. Body and description of
      // the skill are not part of the change.
      updateAgentSkill(connection, changedReference(connection, scope, path, change.apply(now)))
      return { revision: readText(connection, scope, path).revision, details: { before: now.text } }
    }),
  artifact: skillTexts.artifact!,
}

/** What is on comes first among its namesakes. */
function namedSkills(connection: Connection, scope: ToolScope) {
  const skills = listVisibleSkills(connection, scope)
  // One place for each skill, in the order of `skills`, so the two are joined by index below.
  // Sorting or filtering one of them alone would give a skill the place of another.
  const places = placesAmongNamesakes(skills.map(({ name }) => name))
  return skills.map((skill, index) => ({
    id: skill.id,
    name: skill.name,
    place: places[index],
    isOwn: isOwnSkill(skill),
  }))
}

/** What a text that was written makes of its skill. */
function changedSkill(connection: Connection, scope: ToolScope, path: string, written: string): SkillChange {
  const text = parseSkillText(written)
  const skill = skillAt(connection, scope, path)
  // Only the links of the new body are looked at. A dead link in a reference does not keep the
  // skill from being saved, so each text can be mended by itself.
  assertReferences(text.bodyMarkdown, skill.references, [])
  // The description counts towards a budget that skills share, so a text that is valid by itself
  // can still be refused here.
  assertRoom(evaluateNewDescription(connection, skill, text.description))
  return { id: skill.id, ...text, locale: scope.language }
}

function changedReference(
  connection: Connection,
  scope: ToolScope,
  path: string,
  written: string,
): SkillChange {
  const text = parseReferenceText(written)
  const skill = skillAt(connection, scope, path)
  const name = referenceNameOf(path)
  // The name comes from the path and not from the text, so an edit can't rename a reference. Its
  // neighbours are passed on unchanged.
  const references = skill.references.map((known) => (known.name === name ? { name, ...text } : known))
  // The body is left empty and only the new text is handed over for checking, so a dead link in
  // the skill or in another reference doesn't block this one.
  assertReferences('', references, [{ name: name!, ...text }])
  return { id: skill.id, references, locale: scope.language }
}

function readText(connection: Connection, scope: ToolScope, path: string): DocumentText {
  const skill = skillAt(connection, scope, path)
  const name = referenceNameOf(path)
  // Without a name in the path the skill itself is the text, as both have a description and a
  // body.
  const text = name === undefined ? skill : skill.references.find((reference) => reference.name === name)
  if (!text) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Skill reference does not exist.')
  // `locked` is there only for skills that are not the author's own; they can be read all the
  // same.
  return {
    ...asDocument(path, text),
    ...(!isOwnSkill(skill) && {
      locked: { code: 'READ_ONLY', message: 'Only skills that the author has written can be changed.' },
    }),
  }
}

function asDocument(path: string, given: SkillText): { text: string; revision: string } {
  const text = serializeSkillText(given)
  // The path is digested too, so two documents with equal words have different revisions. Switches
  // are not part of the text and leave the revision as it is.
  return { text, revision: digestOf([path, text]) }
}

/** Whether the model has all of a reference before its eyes, as it stands now. */
export function hasSeenReference(
  connection: Connection,
  { sessionId }: ToolScope,
  skillId: string,
  reference: SkillReferenceText,
): boolean {
  // Built from the reference as given, with the same path and serialization as a read, or the
  // revisions could never agree.
  const path = referencePath(skillId, reference.name)
  const { text, revision } = asDocument(path, reference)
  const shown = readShownText(connection, sessionId, path)
  return shown?.revision === revision && shown.until >= text.length
}

/** The model knows what it has written itself. */
export function noteWrittenReferences(
  connection: Connection,
  call: ToolInstance,
  skillId: string,
  references: readonly SkillReferenceText[],
): void {
  // Noted from start to end, so that `hasSeenReference` holds for these texts until one of them
  // changes.
  for (const reference of references) {
    const path = referencePath(skillId, reference.name)
    const { text, revision } = asDocument(path, reference)
    noteShownText(connection, call, { path, revision, start: 0, end: text.length })
  }
}

const referenceNameOf = (path: string): string | undefined =>
  parseDocumentPath(path).segments[3]?.replace(/\.md$/, '')

/**
 * Visibility is settled before the skill is loaded. An id that doesn't exist and one that this
 * agent may not see end in the same error.
 */
function skillAt(connection: Connection, scope: ToolScope, path: string): SkillDetail {
  const id = parseDocumentPath(path).segments[1]!
  const isVisible = listVisibleSkills(connection, scope).some((skill) => skill.id === id)
  // An author's skill is one text in every language; of shipped ones the conversation's.
  const skill = isVisible ? getAgentSkillById(connection, id, scope.language) : null
  if (!skill) throw new DocumentError('DOCUMENT_NOT_FOUND', 'Skill is unavailable for this agent identity.')
  return skill
}
