export { ProjectListToolRenderer } from './project-list.tsx'
export { WritingOverviewToolRenderer } from './writing-overview.tsx'
