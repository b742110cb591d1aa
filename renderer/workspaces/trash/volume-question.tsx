/*
 * Draws a dialog that offers to bring back a whole volume before a chapter's text alone, and hands
 * the choice to its parent through callbacks. It keeps no state: `isOpen` is constant, so the
 * question stands as long as it is mounted, and the parent has to unmount it after an answer.
 */
import type { VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import { Button } from '../../kit/index.ts'
import { TaskDialog, useTranslation } from '../../shell/index.ts'

interface VolumeQuestionProps {
  volume: VolumeRecoveryItem
  onRestoreVolume: () => void
  onTextAlone: () => void
  /**
   * Also runs when the dialog itself reports a change of its open state, whatever value comes with
   * it.
   */
  onCancel: () => void
}

/** One chapter on its own ends the way back of its volume for good, so the volume is offered first. */
export function VolumeQuestion({ volume, onRestoreVolume, onTextAlone, onCancel }: VolumeQuestionProps) {
  const { t } = useTranslation()
  return (
    <TaskDialog
      isOpen
      size="md"
      title={t('trash.volumeFirst', { volume: volume.title })}
      onOpenChange={onCancel}
      footer={
        <div className="flex justify-end gap-2">
          <Button variant="ghost" label={t('common.cancel')} onClick={onCancel} className="me-auto" />
          <Button variant="secondary" label={t('trash.textAlone')} onClick={onTextAlone} />
          <Button variant="primary" label={t('trash.restoreVolume')} onClick={onRestoreVolume} />
        </div>
      }
    >
      <p>{t('trash.volumeFirstNote')}</p>
    </TaskDialog>
  )
}
