/*
 * Connects the outline and writing task channels to the functions that do the work. Each handler
 * takes input described by its schema, opens read or write access to the database, and returns
 * what the function inside gives back.
 */
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { accessToWords } from '../documents/index.ts'
import {
  createOutlineNodeInput,
  projectIdInput,
  taskCompletedInput,
  updateOutlineNodeInput,
  volumeChaptersInput,
} from '../inputs.ts'
import { requireStoredProject } from '../projects/index.ts'
import { createOutlineNode, listOutlineNodes, updateOutlineNode } from './outline-nodes.ts'
import { listLooseChapterOutlines, listVolumeChapterOutlines } from './volumes.ts'
import { listWritingTasks, setWritingTaskCompleted } from './writing-tasks.ts'

export function registerOutlineHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('outlineList', projectIdInput, ({ projectId }) => read((db) => listOutlineNodes(db, projectId)))
  // Null asks for the chapters that lie in no volume. These lists go through accessToWords, unlike
  // the other answers here.
  answer('outlineListVolumeChapters', volumeChaptersInput, (wanted) =>
    accessToWords(getDatabase).read((db) =>
      wanted.volumeId === null
        ? listLooseChapterOutlines(db, wanted.projectId)
        : listVolumeChapterOutlines(db, wanted.volumeId),
    ),
  )
  answer('outlineCreateNode', createOutlineNodeInput, (node) => write((db) => createOutlineNode(db, node)))
  // The ID is split off because updateOutlineNode takes it apart from the changes.
  answer('outlineUpdateNode', updateOutlineNodeInput, ({ id, ...changes }) =>
    write((db) => updateOutlineNode(db, id, changes)),
  )
}

export function registerWritingTaskHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('writingTaskList', projectIdInput, ({ projectId }) =>
    read((db) => {
      // Called for its check alone, before any task is read.
      requireStoredProject(db, projectId)
      return listWritingTasks(db, projectId)
    }),
  )
  answer('writingTaskSetCompleted', taskCompletedInput, (change) =>
    write((db) => {
      // Listed again within the same access, so the answer already shows the new status.
      setWritingTaskCompleted(db, change)
      return listWritingTasks(db, change.projectId)
    }),
  )
}
