import type { SkillSource } from '../../../shared/skills/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import type { ListedSkillRow } from '../store/skill-rows.ts'

/** By this a novel names a skill on every device, also on one that lacks it. */
export interface SkillRef {
  kind: SkillSource
  ref: string
}

/** A marketplace skill without its listing can't be named elsewhere. */
export function deriveSkillRef({
  id,
  source,
  marketplace_id,
}: Pick<ListedSkillRow, 'id' | 'source' | 'marketplace_id'>): SkillRef | null {
  if (source !== 'marketplace') return { kind: source, ref: id }
  return marketplace_id === null ? null : { kind: source, ref: String(marketplace_id) }
}

/** Also one that the marketplace has taken down. */
export function findSkillOfRef(connection: Connection, { kind, ref }: SkillRef) {
  const key = kind === 'marketplace' ? 'marketplace_id' : 'id'
  return statement(
    connection,
    `SELECT id, category, quarantined_at AS quarantinedAt FROM agent_skills WHERE ${key} = ? AND source = ?`,
  ).get(kind === 'marketplace' ? Number(ref) : ref, kind) as
    | { id: string; category: string | null; quarantinedAt: number | null }
    | undefined
}

/** Null while this device has no such skill, or the marketplace has taken it down. */
export function resolveSkillIdForRef(connection: Connection, ref: SkillRef): string | null {
  const skill = findSkillOfRef(connection, ref)
  return skill?.quarantinedAt === null ? skill.id : null
}
