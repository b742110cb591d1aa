/*
 * Asks whether a novel is really to be deleted, and offers to delete its associated assets as
 * well. The choice is held here and reaches the caller only as the argument of `onConfirm`; the
 * caller does the deleting and reports back through `isDeleting` and `error`.
 */
import { useRouter } from '@tanstack/react-router'
import { useState } from 'react'
import { CheckboxInput } from '../../../kit/index.ts'
import { ConfirmDialog, useTranslation } from '../../../shell/index.ts'

/** The author's assets. As plain text, because that route may not be there yet. */
const ASSETS_PATH: string = '/assets'

interface ProjectDeleteDialogProps {
  projectTitle: string
  isDeleting?: boolean
  error?: string
  onCancel: () => void
  onConfirm: (deleteAssociatedAssets: boolean) => void
}

export function ProjectDeleteDialog({
  projectTitle,
  isDeleting = false,
  error,
  onCancel,
  onConfirm,
}: ProjectDeleteDialogProps) {
  const { t } = useTranslation()
  const [withAssets, setWithAssets] = useState(false)
  // `routesByPath` is keyed by path, so the checkbox appears only when the router knows `/assets`.
  // Without it `withAssets` stays false, and that is what `onConfirm` gets.
  const canHaveAssets = ASSETS_PATH in useRouter().routesByPath
  return (
    <ConfirmDialog
      open
      title={t('project.delete.title')}
      description={t('project.delete.message', { title: projectTitle })}
      cancelLabel={t('common.cancel')}
      confirmLabel={t(withAssets ? 'project.delete.confirmWithAssets' : 'project.delete.confirm')}
      pending={isDeleting}
      error={error}
      onCancel={onCancel}
      onConfirm={() => onConfirm(withAssets)}
    >
      {canHaveAssets && (
        <CheckboxInput
          label={t('project.delete.withAssetsLabel')}
          description={t('project.delete.withAssetsDescription')}
          value={withAssets}
          isDisabled={isDeleting}
          onChange={setWithAssets}
        />
      )}
    </ConfirmDialog>
  )
}
