// The novels themselves: what the shelf shows, what an author sets, the recycle bin.
export { registerProjectHandlers } from './handlers.ts'
export { getProjectInstructions, upsertProjectInstructions } from './instructions.ts'
export { deleteProjectOwnedAssets, listOwnedProjectAssetIds } from './owned-assets.ts'
export { toProjectGenre, toSubmissionPlatform } from './project-row.ts'
export {
  getProject,
  isLiveProject,
  listDeletedProjects,
  listLiveProjectIds,
  listProjectPage,
  listProjects,
  readProjectLintRow,
  requireProject,
  requireStoredProject,
} from './read-projects.ts'
export { deleteProject, restoreProject } from './recycle-project.ts'
export {
  createProject,
  updateProjectCover,
  updateProjectMetadata,
  recordProjectChange,
  updateProjectStatus,
} from './write-project.ts'
