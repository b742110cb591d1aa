import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { accessToWords } from '../documents/index.ts'
import {
  createOutlineNodeInput,
  projectIdInput,
  taskCompletedInput,
  updateOutlineNodeInput,
  volumeIdInput,
} from '../inputs.ts'
import { requireProject } from '../projects/index.ts'
import { createOutlineNode, listOutlineNodes, updateOutlineNode } from './outline-nodes.ts'
import { listVolumeChapterOutlines } from './volumes.ts'
import { listWritingTasks, setWritingTaskCompleted } from './writing-tasks.ts'

export function registerOutlineHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('outlineList', projectIdInput, ({ projectId }) => read((db) => listOutlineNodes(db, projectId)))
  answer('outlineListVolumeChapters', volumeIdInput, ({ volumeId }) =>
    accessToWords(getDatabase).read((db) => listVolumeChapterOutlines(db, volumeId)),
  )
  answer('outlineCreateNode', createOutlineNodeInput, (node) => write((db) => createOutlineNode(db, node)))
  answer('outlineUpdateNode', updateOutlineNodeInput, ({ id, ...changes }) =>
    write((db) => updateOutlineNode(db, id, changes)),
  )
}

export function registerWritingTaskHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('writingTaskList', projectIdInput, ({ projectId }) =>
    read((db) => {
      requireProject(db, projectId)
      return listWritingTasks(db, projectId)
    }),
  )
  answer('writingTaskSetCompleted', taskCompletedInput, (change) =>
    write((db) => {
      setWritingTaskCompleted(db, change)
      return listWritingTasks(db, change.projectId)
    }),
  )
}
