/*
 * Joins the question whether to delete a novel to the deletion itself; its state and error go back
 * into the same dialog.
 */
import type { ProjectRecord } from '../../../shared/novel/index.ts'
import { quillVane, useAction } from '../../shell/index.ts'
import { ProjectDeleteDialog } from '../home/shelf/project-delete-dialog.tsx'

interface NovelDeletionProps {
  project: ProjectRecord
  onCancel: () => void
  onDeleted: () => void
}

export function NovelDeletion({ project, onCancel, onDeleted }: NovelDeletionProps) {
  const deletion = useAction(async (deleteAssociatedAssets: boolean) => {
    await quillVane.deleteProject({ id: project.id, deleteAssociatedAssets })
    // Reached only when the deletion has succeeded. If it fails, the novel stays open and the
    // dialog has the error to show.
    onDeleted()
  }, 'common.actionFailed')
  return (
    <ProjectDeleteDialog
      projectTitle={project.title}
      isDeleting={deletion.isPending}
      error={deletion.error}
      onCancel={onCancel}
      onConfirm={(withAssets) => void deletion.run(withAssets)}
    />
  )
}
