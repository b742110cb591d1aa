import { parseIpcInput, registerAllowedIpcHandler } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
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
  registerAllowedIpcHandler('outlineList', (_event, input) => {
    const { projectId } = parseIpcInput(projectIdInput, input)
    return getDatabase().read((connection) => listOutlineNodes(connection, projectId))
  })
  registerAllowedIpcHandler('outlineListVolumeChapters', (_event, input) => {
    const { volumeId } = parseIpcInput(volumeIdInput, input)
    return getDatabase().read((connection) => listVolumeChapterOutlines(connection, volumeId))
  })
  registerAllowedIpcHandler('outlineCreateNode', (_event, input) => {
    const node = parseIpcInput(createOutlineNodeInput, input)
    return getDatabase().writeTransaction((connection) => createOutlineNode(connection, node))
  })
  registerAllowedIpcHandler('outlineUpdateNode', (_event, input) => {
    const { id, ...changes } = parseIpcInput(updateOutlineNodeInput, input)
    return getDatabase().writeTransaction((connection) => updateOutlineNode(connection, id, changes))
  })
}

export function registerWritingTaskHandlers(getDatabase: DatabaseAccessor): void {
  registerAllowedIpcHandler('writingTaskList', (_event, input) => {
    const { projectId } = parseIpcInput(projectIdInput, input)
    return getDatabase().read((connection) => {
      requireProject(connection, projectId)
      return listWritingTasks(connection, projectId)
    })
  })
  registerAllowedIpcHandler('writingTaskSetCompleted', (_event, input) => {
    const change = parseIpcInput(taskCompletedInput, input)
    return getDatabase().writeTransaction((connection) => {
      setWritingTaskCompleted(connection, change)
      return listWritingTasks(connection, change.projectId)
    })
  })
}
