// The page of one novel: where it is written and, in time, planned.
export { ProjectWorkspaceRoute } from './project-workspace-route.tsx'
