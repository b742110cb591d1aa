import { parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import {
  createProjectInput,
  deleteProjectInput,
  idInput,
  openStateInput,
  projectIdInput,
  projectInstructionsInput,
  projectStatusInput,
  requiredProjectIdInput,
  updateProjectInput,
} from '../inputs.ts'
import { getProjectOpenState, markProjectOpened, updateProjectOpenState } from '../open-state/index.ts'
import { getProjectInstructions, upsertProjectInstructions } from './instructions.ts'
import { getProject, listDeletedProjects, listProjects } from './read-projects.ts'
import { deleteProject, restoreProject } from './recycle-project.ts'
import { createProject, updateProjectMetadata, updateProjectStatus } from './write-project.ts'

export function registerProjectHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('projectList', () => getDatabase().read(listProjects))
  registerAllowedIpcHandler('projectGet', (_event, input) => {
    const { id } = parseIpcInput(idInput, input)
    return getDatabase().read((connection) => getProject(connection, id))
  })
  registerAllowedIpcHandler('projectCreate', (_event, input) => {
    const project = parseIpcInput(createProjectInput, input)
    return getDatabase().writeTransaction((connection) => createProject(connection, project))
  })
  registerAllowedIpcHandler('projectUpdateStatus', (_event, input) => {
    const { id, status } = parseIpcInput(projectStatusInput, input)
    return getDatabase().writeTransaction((connection) => updateProjectStatus(connection, id, status))
  })
  registerAllowedIpcHandler('projectUpdateMetadata', (_event, input) => {
    const changes = parseIpcInput(updateProjectInput, input)
    return getDatabase().writeTransaction((connection) => updateProjectMetadata(connection, changes))
  })
  registerInstructionsHandlers(getDatabase)
  registerOpenStateHandlers(getDatabase)
  registerRecycleBinHandlers(getDatabase)
}

function registerInstructionsHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('projectInstructionsGet', (_event, input) => {
    const { projectId } = parseIpcInput(projectIdInput, input)
    return getDatabase().read((connection) => getProjectInstructions(connection, projectId))
  })
  registerAllowedIpcHandler('projectInstructionsUpsert', (_event, input) => {
    const instructions = parseIpcInput(projectInstructionsInput, input)
    return getDatabase().writeTransaction((connection) => upsertProjectInstructions(connection, instructions))
  })
}

function registerOpenStateHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('projectOpenStateGet', (_event, input) => {
    const { projectId } = parseIpcInput(requiredProjectIdInput, input)
    return getDatabase().read((connection) => getProjectOpenState(connection, projectId))
  })
  registerAllowedIpcHandler('projectOpenStateUpdate', (_event, input) => {
    const changes = parseIpcInput(openStateInput, input)
    return getDatabase().enqueueWrite((connection) => updateProjectOpenState(connection, changes))
  })
  registerAllowedIpcHandler('projectMarkOpened', (_event, input) => {
    const { projectId } = parseIpcInput(requiredProjectIdInput, input)
    return getDatabase().enqueueWrite((connection) => markProjectOpened(connection, projectId))
  })
}

function registerRecycleBinHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('projectDelete', (_event, input) => {
    const wanted = parseIpcInput(deleteProjectInput, input)
    return getDatabase().enqueueWrite((connection) => deleteProject(connection, wanted))
  })
  registerAllowedIpcHandler('projectListDeleted', () => getDatabase().read(listDeletedProjects))
  registerAllowedIpcHandler('projectRestore', (_event, input) => {
    const { id } = parseIpcInput(idInput, input)
    return getDatabase().enqueueWrite((connection) => restoreProject(connection, id))
  })
}
