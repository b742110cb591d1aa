/*
 * Reads, checks and rewrites the reference texts that belong to one skill. Rows come from the
 * database with both languages side by side, and `toReference` narrows them to the reader's
 * language. Writing goes through `replaceSkillReferences`, which checks the complete set before it
 * touches the table and then stores it anew, carrying ids over by name.
 */
import {
  countCharacters,
  isSkillSlug,
  MAX_SKILL_REFERENCES,
  SKILL_BODY_MAX_CHARS,
  type SkillReference,
  type SkillReferenceText,
} from '../../../shared/skills/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { localized } from './skill-rows.ts'

// What a skill explains further, in texts of their own that the assistant loads one by one.

export interface ReferenceRow {
  id: string
  skill_id: string
  name: string
  description: string
  /**
   * Null where there is no second language, as in rows that `replaceSkillReferences` writes.
   */
  description_en: string | null
  body_markdown: string
  body_markdown_en: string | null
  position: number
}

/**
 * The name settles the order of rows with equal positions, so two reads give the same sequence.
 */
export const listReferenceRows = (connection: Connection, skillId: string): ReferenceRow[] =>
  statement(
    connection,
    `SELECT id, skill_id, name, description, description_en, body_markdown, body_markdown_en, position
     FROM agent_skill_references WHERE skill_id = ? ORDER BY position, name`,
  ).all(skillId) as ReferenceRow[]

/** Without the texts. */
export const listReferenceNames = (connection: Connection): { skillId: string; name: string }[] =>
  statement(
    connection,
    'SELECT skill_id AS skillId, name FROM agent_skill_references ORDER BY skill_id, position, name',
  ).all() as { skillId: string; name: string }[]

export const toReference = (row: ReferenceRow, locale?: Language): SkillReference => ({
  name: row.name,
  description: localized(locale, row.description, row.description_en),
  bodyMarkdown: localized(locale, row.body_markdown, row.body_markdown_en),
  position: row.position,
})

export const listSkillReferences = (
  connection: Connection,
  skillId: string,
  locale?: Language,
): SkillReference[] => listReferenceRows(connection, skillId).map((row) => toReference(row, locale))

export const getSkillReference = (
  connection: Connection,
  skillId: string,
  name: string,
  locale?: Language,
): SkillReference | null =>
  listSkillReferences(connection, skillId, locale).find((reference) => reference.name === name) ?? null

/**
 * Writes the whole set. A reference keeps its id as long as it keeps its name: other devices know it by that. Its text is
 * one for all languages, since an author writes no second one. Answers the ids of those that are gone.
 */
export function replaceSkillReferences(
  connection: Connection,
  skillId: string,
  references: readonly SkillReferenceText[],
  env: Env = systemEnv,
): string[] {
  // Comes before the deletion, so a set that is refused leaves the stored one as it was.
  const given = checkSkillReferences(references)
  // Has to be read before the rows are deleted, since the ids to keep are found nowhere else in
  // this method.
  const known = new Map(listReferenceRows(connection, skillId).map(({ name, id }) => [name, id]))
  deleteSkillReferences(connection, skillId)
  for (const [position, { name, description, bodyMarkdown }] of given.entries()) {
    statement(
      connection,
      `INSERT INTO agent_skill_references (id, skill_id, name, description, body_markdown, position)
       VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(known.get(name) ?? env.uuid(), skillId, name, description, bodyMarkdown, position)
    // What stays in the map was not given again. With `ink` and `wax` stored and `ink` and `salt`
    // given, `ink` keeps its id, `salt` gets a new one, and the id of `wax` is answered.
    known.delete(name)
  }
  return [...known.values()]
}

/** The whole set as it is stored. */
export function checkSkillReferences(references: readonly SkillReferenceText[]): SkillReferenceText[] {
  if (references.length > MAX_SKILL_REFERENCES)
    throw invalid(`A skill has at most ${MAX_SKILL_REFERENCES} references.`)
  // Names are trimmed here first, so that `ink` and the same name with a space behind it count as
  // duplicates below.
  const given = references.map(checkReference)
  // An entry is a duplicate when its name first occurs at an earlier place: in `ink`, `wax`, `ink`
  // the last stands at 2 but is found at 0.
  const twice = given.find(({ name }, place) => given.findIndex((other) => other.name === name) < place)
  if (twice) throw invalid(`Duplicate reference name "${twice.name}".`)
  return given
}

function checkReference(reference: SkillReferenceText): SkillReferenceText {
  const name = reference.name.trim()
  const description = reference.description.trim()
  const bodyMarkdown = reference.bodyMarkdown.trim()
  if (!isSkillSlug(name)) throw invalid(`Reference name "${name}" must be a lowercase slug.`)
  if (!description || !bodyMarkdown) throw invalid(`Reference "${name}" needs a description and content.`)
  // Counts the trimmed text, so blank space around it takes nothing from the limit.
  if (countCharacters(bodyMarkdown) > SKILL_BODY_MAX_CHARS)
    throw invalid(`Reference "${name}" has more than ${SKILL_BODY_MAX_CHARS} characters.`)
  return { name, description, bodyMarkdown }
}

const invalid = (message: string) => new AppIpcError('VALIDATION_FAILED', message)

export const deleteSkillReferences = (connection: Connection, skillId: string): void =>
  void statement(connection, 'DELETE FROM agent_skill_references WHERE skill_id = ?').run(skillId)
