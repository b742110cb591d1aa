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

/** Null while this device has no such skill, or the marketplace has withdrawn it. */
export function resolveSkillIdForRef(connection: Connection, { kind, ref }: SkillRef): string | null {
  const key = kind === 'marketplace' ? 'marketplace_id' : 'id'
  const id = statement(
    connection,
    `SELECT id FROM agent_skills WHERE ${key} = ? AND source = ? AND quarantined_at IS NULL`,
  )
    .pluck()
    .get(kind === 'marketplace' ? Number(ref) : ref, kind) as string | undefined
  return id ?? null
}
