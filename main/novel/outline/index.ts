// The plan of a novel: its volumes, what each chapter is to tell, and the tasks that an author set.
export { registerOutlineHandlers, registerWritingTaskHandlers } from './handlers.ts'
export { createOutlineNode, deleteOutlineNode, listOutlineNodes, updateOutlineNode } from './outline-nodes.ts'
export { findLatestVolumeId, listVolumeChapterOutlines, resolveChapterVolumeId } from './volumes.ts'
export { createWritingTask, listWritingTasks, setWritingTaskCompleted } from './writing-tasks.ts'
