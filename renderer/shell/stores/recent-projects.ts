import type { ProjectRecord } from '../../../shared/novel/index.ts'

export const SIDEBAR_RECENT_PROJECT_LIMIT = 5

/** The novels that were open last; those never opened come after them, in the order in which they stand. */
export function selectRecentProjects<Project extends Pick<ProjectRecord, 'lastOpenedAt'>>(
  projects: readonly Project[],
  limit = SIDEBAR_RECENT_PROJECT_LIMIT,
): Project[] {
  return projects
    .toSorted((one, other) => (other.lastOpenedAt ?? 0) - (one.lastOpenedAt ?? 0))
    .slice(0, Math.max(0, limit))
}
