import { useState } from 'react'
import { CheckboxInput } from '../../../kit/index.ts'
import { ConfirmDialog, useTranslation } from '../../../shell/index.ts'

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
      <CheckboxInput
        label={t('project.delete.withAssetsLabel')}
        description={t('project.delete.withAssetsDescription')}
        value={withAssets}
        isDisabled={isDeleting}
        onChange={setWithAssets}
      />
    </ConfirmDialog>
  )
}
