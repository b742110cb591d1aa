import {
  countCharacters,
  type InstalledSkill,
  isReservedSkillName,
  isSkillSlug,
  type MarketplaceSkillDetail,
  SKILL_BODY_MAX_CHARS,
  SKILL_DESCRIPTION_MAX_CHARS,
  type SkillLabel,
  type SkillTakedown,
  type SkillUpdateStatus,
} from '../../../shared/skills/index.ts'
import {
  type Connection,
  digestOf,
  type Env,
  noteChange,
  runInTransaction,
  statement,
  systemEnv,
} from '../../runtime/index.ts'
import { clearResolvedSkillCache, moveBindings } from '../bindings/bindings.ts'
import { candidateLineChars, evaluateSkillL1Budget } from '../bindings/budget.ts'
import { findLiveCopy, isCopyDeleted, SKILL_COPIES } from '../copies/record-copy.ts'
import {
  assertSkillCapacity,
  deriveActivation,
  enforceSingleEnabledPerName,
  normalizeSkillDescriptionLenient,
  normalizeTargets,
  refuse,
} from '../store/checks.ts'
import { checkSkillReferences, replaceSkillReferences } from '../store/references.ts'
import { findSkillRow, type SkillRow } from '../store/skill-rows.ts'
import { finish, removeSkillRow } from '../writes/author-skills.ts'
import { makeOwn } from '../writes/make-own.ts'

// Skills that came from the marketplace. Once their listing is gone they become the author's own, or nobody's to use.

const findInstalled = (connection: Connection, listingId: number): SkillRow | undefined =>
  statement(connection, "SELECT * FROM agent_skills WHERE marketplace_id = ? AND source = 'marketplace'").get(
    listingId,
  ) as SkillRow | undefined

/** Whether a skill of somebody else can be used here, and on the author's other computers should it become theirs. */
export function assertMarketplaceInstallPreflight(
  connection: Connection,
  listing: MarketplaceSkillDetail,
): void {
  const { id, slug, description, bodyMarkdown, targetAgents, canAutoTrigger, canCommand } = listing
  const unfit = (message: string) => refuse('VALIDATION_FAILED', message, 'listing_unfit')
  if (isReservedSkillName(slug)) throw unfit(`「${slug}」是保留名称，已被内置命令占用，无法安装同名技能。`)
  if (countCharacters(bodyMarkdown) > SKILL_BODY_MAX_CHARS)
    throw unfit('该技能正文超出本地上限（24000 字符），无法安装。')
  if (!targetAgents.length) throw unfit('这条技能没有声明适用的智能体身份，无法安装。')
  const isWhole = description.trim() && bodyMarkdown.trim() && (canAutoTrigger || canCommand)
  if (!isSkillSlug(slug) || !isWhole || !hasUsableReferences(listing))
    throw unfit('这条技能的内容不完整，无法安装。')
  if (!findInstalled(connection, id)) assertSkillCapacity(connection)
}

function hasUsableReferences({ references }: MarketplaceSkillDetail): boolean {
  try {
    checkSkillReferences(references)
    return true
  } catch {
    return false
  }
}

/** Adds the skill, or brings the one from this listing up to date. It pushes no other of its name aside. */
export function installMarketplaceSkill(
  connection: Connection,
  listing: MarketplaceSkillDetail,
  env: Env = systemEnv,
): InstalledSkill {
  return runInTransaction(connection, () => {
    assertMarketplaceInstallPreflight(connection, listing)
    const { slug: name, targetAgents, canAutoTrigger } = listing
    const oneLine = normalizeSkillDescriptionLenient(listing.description)
    const description = Array.from(oneLine).slice(0, SKILL_DESCRIPTION_MAX_CHARS).join('')
    const earlier = findInstalled(connection, listing.id)
    const id = earlier?.id ?? env.uuid()

    const isNameTaken = statement(
      connection,
      'SELECT 1 FROM agent_skills WHERE name = ? AND id <> ? AND enabled = 1',
    ).get(name, id)
    const isWanted = (!earlier || earlier.enabled === 1) && !isNameTaken
    const candidateChars = candidateLineChars(name, description)
    const fits =
      !canAutoTrigger ||
      targetAgents.every(
        (agent) => evaluateSkillL1Budget(connection, { agent, candidateChars, excludeSkillId: id }).fits,
      )
    const columns = {
      id,
      name,
      description,
      body_markdown: listing.bodyMarkdown.trim(),
      target_agents: normalizeTargets(targetAgents),
      default_enabled: Number(isWanted && fits),
      enabled: Number(isWanted && fits),
      source: 'marketplace',
      activation: deriveActivation(canAutoTrigger),
      can_auto_trigger: Number(canAutoTrigger),
      can_command: Number(listing.canCommand),
      category: listing.isStyle ? 'style' : null,
      marketplace_id: listing.id,
      marketplace_origin: listing.category,
      marketplace_version: listing.currentVersion,
      marketplace_author_label: listing.authorLabel || null,
    }
    const names = Object.keys(columns)
    statement(
      connection,
      `INSERT INTO agent_skills (${names.join(', ')}) VALUES (${names.map((column) => `@${column}`).join(', ')})
       ON CONFLICT (id) DO UPDATE SET ${names.map((column) => `${column} = excluded.${column}`).join(', ')}`,
    ).run(columns)
    replaceSkillReferences(connection, id, listing.references, env)
    clearResolvedSkillCache(connection, id)
    return { installed: finish(connection, id, env), budgetDeferred: isWanted && !fits }
  })
}

/**
 * The skill is the author's own from now on, and novels that follow it go on doing so. Each of their computers gives it the
 * same id, so that it stays one. Answers that, or undefined while another computer's is still arriving: the next check finds
 * it whole.
 */
function detachMarketplaceSkill(connection: Connection, row: SkillRow, env: Env): string | undefined {
  const listingId = row.marketplace_id!
  const sharedId = digestOf(['skill of a withdrawn listing', listingId])
  const arrived = findSkillRow(connection, sharedId)
  if (!arrived && findLiveCopy(connection, SKILL_COPIES, sharedId)) return undefined
  // A deleted skill never lives again.
  const id = isCopyDeleted(connection, sharedId) ? env.uuid() : sharedId
  if (!arrived) makeOwn(connection, row, id, env)
  else {
    // It has its copies, which may be newer.
    removeSkillRow(connection, row.id)
    if (row.enabled === 1) {
      statement(connection, 'UPDATE agent_skills SET enabled = 1 WHERE id = ?').run(id)
      enforceSingleEnabledPerName(connection, id, arrived.name)
    }
  }
  moveBindings(connection, { kind: 'marketplace', ref: String(listingId) }, id, env)
  return id
}

/** True when that has changed anything. */
function setQuarantine(connection: Connection, { id, quarantined_at }: SkillRow, at: number | null): boolean {
  if ((quarantined_at === null) === (at === null)) return false
  statement(connection, 'UPDATE agent_skills SET quarantined_at = ? WHERE id = ?').run(at, id)
  noteChange(connection, null, 'skills')
  return true
}

export const listInstalledListings = (connection: Connection): { id: number; installedVersion: number }[] =>
  statement(
    connection,
    `SELECT marketplace_id AS id, coalesce(marketplace_version, 0) AS installedVersion
     FROM agent_skills WHERE source = 'marketplace' AND marketplace_id IS NOT NULL ORDER BY id`,
  ).all() as { id: number; installedVersion: number }[]

/** Runs in the caller's transaction. */
export function applyMarketplaceTakedowns(
  connection: Connection,
  statuses: readonly SkillUpdateStatus[],
  env: Env = systemEnv,
): SkillTakedown {
  const applied: SkillTakedown = { quarantined: [], detached: [], released: [] }
  for (const { id: listingId, takedownReason } of statuses) {
    const row = findInstalled(connection, listingId)
    if (!row) continue
    const label: SkillLabel = { id: row.id, name: row.name, displayName: row.display_name }
    if (takedownReason === 'unshared') {
      // It was taken down before, and that its author has withdrawn it since makes it no better.
      if (row.quarantined_at !== null) continue
      const id = detachMarketplaceSkill(connection, row, env)
      if (id !== undefined) applied.detached.push({ ...label, id })
    } else if (takedownReason === 'taken_down') {
      if (setQuarantine(connection, row, env.now())) applied.quarantined.push(label)
    } else if (setQuarantine(connection, row, null)) applied.released.push(label)
  }
  return applied
}
