/*
 * Writes the shipped skills into an account's database, as one row per skill with its name as the
 * id, plus rows for its references. Seeding is one transaction: retired skills are dealt with
 * first, then the current ones are written, and then the digest of the shipped set is stored, by
 * which an account is known to be up to date. A hash beside each body tells whether the author has
 * changed that text. Seeding keeps changed texts, while restoring a skill overwrites them.
 */
import type { SkillDetail } from '../../../shared/skills/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import {
  type Connection,
  type Env,
  logErrorMetadata,
  noteChange,
  readSetting,
  runInTransaction,
  SETTING_KEYS,
  statement,
  systemEnv,
  writeSetting,
} from '../../runtime/index.ts'
import { moveBindings } from '../bindings/bindings.ts'
import {
  deriveActivation,
  enforceSingleEnabledPerName,
  normalizeSkillDescriptionLenient,
  normalizeTargets,
} from '../store/checks.ts'
import { findSkillRow, type SkillRow } from '../store/skill-rows.ts'
import { finish, removeSkillRow, requireRow } from '../writes/author-skills.ts'
import { makeOwn } from '../writes/make-own.ts'
import {
  digestOf,
  discoverAgentSkills,
  findBundledAgentSkill,
  SHIPPED_DIGEST,
  type ShippedSkill,
} from './shipped-skills.ts'

/** Came with earlier versions. */
const RETIRED = ['novel-pitch', 'hosted-serial', 'book-deconstruction', 'book-deconstruct']

/** Whether an account has the shipped skills as they are now. */
export const hasShippedSkills = (connection: Connection): boolean =>
  readSetting(connection, SETTING_KEYS.shippedSkills) === SHIPPED_DIGEST

/** Brings the shipped skills into an account. */
export function seedBundledAgentSkills(connection: Connection, env: Env = systemEnv): void {
  // A failure is logged and not passed on, so the caller can't tell from the return. The digest is
  // written after the skills in the same transaction, so a failed seeding doesn't mark the account
  // as up to date.
  try {
    runInTransaction(connection, () => {
      for (const id of RETIRED) retireSkill(connection, id, env)
      for (const skill of discoverAgentSkills()) seedSkill(connection, skill)
      writeSetting(connection, SETTING_KEYS.shippedSkills, SHIPPED_DIGEST, env)
      noteChange(connection, null, 'skills')
    })
  } catch (error) {
    logErrorMetadata('[agent-skills] Bundled skill seeding failed', error)
  }
}

/** What an author has made of it stays, as a skill of their own. */
function retireSkill(connection: Connection, id: string, env: Env): void {
  const row = findSkillRow(connection, id)
  // Covers a missing row as well as an author's own skill under a retired id.
  if (row?.source !== 'built_in') return
  // A change in either language is enough to keep the skill.
  if (!isChanged(row) && !isEnglishChanged(row)) return removeSkillRow(connection, id)
  const ownId = env.uuid()
  makeOwn(connection, row, ownId, env)
  // Bindings refer to the built-in skill by its old id, so they have to follow the text to its new
  // one.
  moveBindings(connection, { kind: 'built_in', ref: id }, ownId, env)
}

/**
 * A row under this id that isn't built-in is left untouched. An existing built-in row keeps its
 * switch, even when it is off, because 0 doesn't trigger the ?? fallback; only a new row asks
 * isFirstOn.
 */
export function seedSkill(connection: Connection, skill: ShippedSkill): void {
  const row = findSkillRow(connection, skill.name)
  if (row && row.source !== 'built_in') return
  const texts = row ? freshTexts(row, skill) : shippedTexts(skill)
  writeShipped(connection, skill, { ...texts, enabled: row?.enabled ?? isFirstOn(connection, skill) })
}

/** The author's own skill of that name stays on. */
function isFirstOn(connection: Connection, { name, defaultEnabled }: ShippedSkill): number {
  // The name is passed twice because a shipped skill's id is its name: the second condition leaves
  // out the skill's own row, which already exists during a restore.
  const other = statement(
    connection,
    'SELECT 1 FROM agent_skills WHERE name = ? AND id <> ? AND enabled = 1',
  ).get(name, name)
  return Number(defaultEnabled && !other)
}

type ShippedTexts = Pick<
  SkillRow,
  'body_markdown' | 'body_markdown_en' | 'original_hash' | 'original_hash_en'
>

const shippedTexts = ({ chinese, english }: ShippedSkill): ShippedTexts => ({
  body_markdown: chinese.body,
  original_hash: digestOf(chinese.body),
  body_markdown_en: english?.body ?? null,
  original_hash_en: english && digestOf(english.body),
})

// An earlier version let authors change shipped texts.
const isChanged = (row: SkillRow) => digestOf(row.body_markdown) !== row.original_hash
/**
 * A null body means that there is no English text, which doesn't count as a change.
 */
const isEnglishChanged = (row: SkillRow) =>
  row.body_markdown_en !== null && digestOf(row.body_markdown_en) !== row.original_hash_en

/** Each language keeps what was changed there. */
function freshTexts(row: SkillRow, skill: ShippedSkill): ShippedTexts {
  const fresh = shippedTexts(skill)
  // A body and its hash stay paired. If only the Chinese text was changed, it keeps its old hash,
  // and so still counts as changed at the next seeding, while the English pair is replaced.
  return {
    ...fresh,
    ...(isChanged(row) && { body_markdown: row.body_markdown, original_hash: row.original_hash }),
    ...(isEnglishChanged(row) && {
      body_markdown_en: row.body_markdown_en,
      original_hash_en: row.original_hash_en,
    }),
  }
}

/**
 * Apart from the bodies, their hashes and the switch, which the caller decides, the columns
 * written here take the shipped values again on each call.
 */
function writeShipped(
  connection: Connection,
  skill: ShippedSkill,
  texts: ShippedTexts & { enabled: number },
): void {
  const { name, chinese, english, references } = skill
  // The keys serve as column names and as named parameters, so each must be a column of
  // agent_skills. The enabled entry has to come after the spread to override it: a protected skill
  // is on whatever the caller passed.
  const values = {
    ...texts,
    id: name,
    name,
    display_name: skill.displayName,
    display_name_en: skill.displayNameEn,
    description: normalizeSkillDescriptionLenient(chinese.description),
    description_en: english && normalizeSkillDescriptionLenient(english.description),
    target_agents: normalizeTargets(skill.targetAgents),
    default_enabled: Number(skill.defaultEnabled),
    enabled: skill.protected ? 1 : texts.enabled,
    activation: deriveActivation(skill.canAutoTrigger),
    can_auto_trigger: Number(skill.canAutoTrigger),
    can_command: Number(skill.canCommand),
    protected: Number(skill.protected),
    category: skill.category,
    source: 'built_in',
  }
  const columns = Object.keys(values)
  // One statement serves both new and existing rows. Columns that aren't among the values keep
  // their content on an existing row.
  statement(
    connection,
    `INSERT INTO agent_skills (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})
     ON CONFLICT (id) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
  ).run(values)
  // A protected skill was just forced on without looking at others of its name, so the rule of one
  // enabled skill per name is applied afterwards.
  if (skill.protected) enforceSingleEnabledPerName(connection, name, name)

  // References are replaced as a whole, so one that no longer ships disappears. Their positions
  // follow the shipped order, starting at 0.
  statement(connection, 'DELETE FROM agent_skill_references WHERE skill_id = ?').run(name)
  for (const [position, reference] of references.entries()) {
    statement(
      connection,
      `INSERT INTO agent_skill_references (
         id, skill_id, name, description, body_markdown, description_en, body_markdown_en, original_hash,
         original_hash_en, position
       ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      `${name}/${reference.name}`,
      name,
      reference.name,
      reference.description,
      reference.bodyMarkdown,
      reference.english?.description ?? null,
      reference.english?.body ?? null,
      digestOf(reference.bodyMarkdown),
      reference.english && digestOf(reference.english.body),
      position,
    )
  }
}

/** Gives a shipped skill the texts and the switch that it came with. */
export function restoreBuiltInAgentSkill(
  connection: Connection,
  id: string,
  env: Env = systemEnv,
): SkillDetail {
  return runInTransaction(connection, () => {
    const row = requireRow(connection, id)
    const skill = findBundledAgentSkill(row.name)
    if (!skill) throw new AppIpcError('NOT_FOUND', 'No bundled skill matches this name.')
    if (row.source !== 'built_in') throw new AppIpcError('CONFLICT', 'Only built-in skills can be restored.')
    // Takes shippedTexts instead of freshTexts, so the author's changes in both languages are
    // dropped. The switch is worked out anew as well: a skill that is on by default stays off if
    // another of its name is on, unless it is protected.
    writeShipped(connection, skill, { ...shippedTexts(skill), enabled: isFirstOn(connection, skill) })
    return finish(connection, id, env)
  })
}
