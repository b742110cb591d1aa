/*
 * Connects the IPC channels for novels to the functions that do the work. Each answer pairs a
 * channel with the description of its input and a callback, which runs its function on the
 * database through a read or a write accessor. The callbacks pass no clock or id source, so the
 * functions fall back on their own default.
 */
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { accessToWords } from '../documents/index.ts'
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
  const { read, write } = accessTo(getDatabase)
  const words = accessToWords(getDatabase)
  // These two go through the accessor from the documents, while the list of deleted novels below
  // uses the plain read.
  answer('projectList', noInput, () => words.read(listProjects))
  answer('projectGet', idInput, ({ id }) => words.read((db) => getProject(db, id)))
  answer('projectCreate', createProjectInput, (project) => write((db) => createProject(db, project)))
  answer('projectUpdateStatus', projectStatusInput, ({ id, status }) =>
    write((db) => updateProjectStatus(db, id, status)),
  )
  // Passed on whole, because a field that is absent means something else than one that is null:
  // the first is left alone, the second cleared.
  answer('projectUpdateMetadata', updateProjectInput, (changes) =>
    write((db) => updateProjectMetadata(db, changes)),
  )

  answer('projectInstructionsGet', projectIdInput, ({ projectId }) =>
    read((db) => getProjectInstructions(db, projectId)),
  )
  // The input also carries what the caller last saw, which the function compares with the stored
  // text before it writes.
  answer('projectInstructionsUpsert', projectInstructionsInput, (instructions) =>
    write((db) => upsertProjectInstructions(db, instructions)),
  )

  answer('projectOpenStateGet', requiredProjectIdInput, ({ projectId }) =>
    read((db) => getProjectOpenState(db, projectId)),
  )
  answer('projectOpenStateUpdate', openStateInput, (changes) =>
    write((db) => updateProjectOpenState(db, changes)),
  )
  // A write, although the author merely looks: the order of the shelf depends on it.
  answer('projectMarkOpened', requiredProjectIdInput, ({ projectId }) =>
    write((db) => markProjectOpened(db, projectId)),
  )

  // The function takes a bare id too; the object form can also ask for the novel's own assets to
  // go.
  answer('projectDelete', deleteProjectInput, (wanted) => write((db) => deleteProject(db, wanted)))
  answer('projectListDeleted', noInput, () => read(listDeletedProjects))
  answer('projectRestore', idInput, ({ id }) => write((db) => restoreProject(db, id)))
}
