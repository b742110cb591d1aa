import {
  SHARE_STATUSES,
  SKILL_AGENTS,
  type SkillAgent,
  type SkillSource,
  type SkillSummary,
} from '../../../shared/skills/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { shippedDescription } from '../shipped/descriptions.ts'
import { shippedName } from '../shipped/names.ts'

/** What the lists need of a skill: a row of `agent_skills` without its long texts. */
export interface ListedSkillRow {
  id: string
  name: string
  display_name: string | null
  display_name_en: string | null
  description: string
  description_en: string | null
  /** Joined by commas. */
  target_agents: string
  default_enabled: number
  enabled: number
  source: SkillSource
  protected: number
  can_auto_trigger: number
  can_command: number
  marketplace_id: number | null
  marketplace_origin: string | null
  marketplace_version: number | null
  marketplace_author_label: string | null
  shared_marketplace_id: number | null
  shared_version: number | null
  share_status: string | null
  category: string | null
  contains_user_prose: number
  quarantined_at: number | null
}

export interface SkillRow extends ListedSkillRow {
  body_markdown: string
  body_markdown_en: string | null
  original_hash: string | null
  original_hash_en: string | null
}

export const findSkillRow = (connection: Connection, id: string): SkillRow | undefined =>
  statement(connection, 'SELECT * FROM agent_skills WHERE id = ?').get(id) as SkillRow | undefined

/** What is on comes first, then what ships switched on: of several skills with one name the first one answers. */
export const listSkillRows = (connection: Connection): ListedSkillRow[] =>
  statement(
    connection,
    `SELECT id, name, display_name, display_name_en, description, description_en, target_agents, default_enabled,
       enabled, source, protected, can_auto_trigger, can_command, marketplace_id, marketplace_origin,
       marketplace_version, marketplace_author_label, shared_marketplace_id, shared_version, share_status, category,
       contains_user_prose, quarantined_at
     FROM agent_skills ORDER BY enabled DESC, default_enabled DESC, id`,
  ).all() as ListedSkillRow[]

export const agentsOf = ({ target_agents }: Pick<SkillRow, 'target_agents'>): SkillAgent[] => {
  const named = new Set(target_agents.split(',').map((agent) => agent.trim()))
  return SKILL_AGENTS.filter((agent) => named.has(agent))
}

export const isFor = (row: Pick<SkillRow, 'target_agents'>, agent: SkillAgent): boolean =>
  agentsOf(row).includes(agent)

/** A novel can take on what its assistant may load by itself. What is always on needs nobody to do so. */
export const isBindable = (
  row: Pick<SkillRow, 'protected' | 'can_auto_trigger' | 'target_agents'>,
): boolean => row.protected === 0 && row.can_auto_trigger === 1 && isFor(row, 'writing')

/** The English text for whoever reads another language than Chinese, where there is one. */
export const localized = <Text extends string | null>(
  locale: Language | undefined,
  text: Text,
  english: string | null,
): Text | string => (locale !== undefined && locale !== 'zh-CN' && english) || text

/** What its author reads in the place of a skill's name. Nobody has renamed one that came with the program and has an English name. */
export const displayNameOf = (
  row: Pick<SkillRow, 'name' | 'source' | 'display_name' | 'display_name_en'>,
  locale: Language | undefined,
): string | null =>
  (row.source === 'built_in' && row.display_name_en !== null && locale && shippedName(row.name, locale)) ||
  localized(locale, row.display_name, row.display_name_en)

/** The same for what it does. The assistant reads the skill's own description. */
export const descriptionOf = (
  row: Pick<SkillRow, 'name' | 'source' | 'description' | 'description_en'>,
  locale: Language | undefined,
): string =>
  (row.source === 'built_in' &&
    row.description_en !== null &&
    locale &&
    shippedDescription(row.name, locale)) ||
  localized(locale, row.description, row.description_en)

export function toSkillSummary(row: ListedSkillRow, locale?: Language): SkillSummary {
  const shareStatus = SHARE_STATUSES.find((status) => status === row.share_status)
  return {
    id: row.id,
    name: row.name,
    displayName: displayNameOf(row, locale),
    description: descriptionOf(row, locale),
    targetAgents: agentsOf(row),
    defaultEnabled: row.default_enabled === 1,
    enabled: row.enabled === 1,
    source: row.source,
    canAutoTrigger: row.can_auto_trigger === 1,
    canCommand: row.can_command === 1,
    protected: row.protected === 1,
    category: row.category,
    bindable: isBindable(row),
    containsUserProse: row.contains_user_prose === 1,
    quarantined: row.quarantined_at !== null,
    ...(row.source === 'marketplace' && listingOf(row)),
    ...(row.shared_marketplace_id !== null && { sharedMarketplaceId: row.shared_marketplace_id }),
    ...(row.shared_version !== null && { sharedVersion: row.shared_version }),
    ...(shareStatus && { shareStatus }),
  }
}

function listingOf(row: ListedSkillRow): Partial<SkillSummary> {
  const { marketplace_id: id, marketplace_origin: origin, marketplace_version: version } = row
  return {
    ...(id !== null && { marketplaceId: id }),
    ...((origin === 'official' || origin === 'user') && { marketplaceOrigin: origin }),
    ...(version !== null && { marketplaceVersion: version }),
    ...(row.marketplace_author_label && { marketplaceAuthorLabel: row.marketplace_author_label }),
  }
}
