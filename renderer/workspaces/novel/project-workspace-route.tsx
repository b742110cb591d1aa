/*
 * Takes the project id from the route and mounts the workspace afresh whenever that id changes.
 */
import { useParams } from '@tanstack/react-router'
import { NovelDetailWorkspace } from './novel-detail-workspace.tsx'

/** The page at "/projects/$projectId". */
export function ProjectWorkspaceRoute() {
  const { projectId = '' } = useParams({ strict: false })
  return <NovelDetailWorkspace key={projectId} projectId={projectId} />
}
