/*
 * Reduces any mix of work kinds to distinct ones in the order of `ACTIVE_WORK_KINDS`.
 */
import { ACTIVE_WORK_KINDS, type ActiveWorkKind } from '../../../shared/device/index.ts'

export type { ActiveWorkKind }

export function normalizeActiveWorkKinds(kinds: Iterable<ActiveWorkKind>): ActiveWorkKind[] {
  const present = new Set(kinds)
  return ACTIVE_WORK_KINDS.filter((kind) => present.has(kind))
}
