import { refusal } from '../../ipc/index.ts'
import { isLiveProject } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'

/** What was made once is never made again unasked: should its author have deleted the novel, they begin another one. */
export function requireCreatedNovel(connection: Connection, projectId: string | null): string {
  if (projectId !== null && isLiveProject(connection, projectId)) return projectId
  throw refusal('novel_gone', 'The created project is unavailable; start a new book explicitly.')
}
