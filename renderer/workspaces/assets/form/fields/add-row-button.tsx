import { Plus } from 'lucide-react'
import { Button } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'

/** Below a list of lines that the author fills in. */
export function AddRowButton({ isDisabled, onClick }: { isDisabled: boolean; onClick: () => void }) {
  const { t } = useTranslation()
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={Plus}
      label={t('assets.workbench.addRow')}
      isDisabled={isDisabled}
      onClick={onClick}
      className="-ms-2.5 self-start"
    />
  )
}
