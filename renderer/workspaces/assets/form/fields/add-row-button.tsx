import { Plus } from 'lucide-react'
import { flushSync } from 'react-dom'
import { Button } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'

/** Right below a list of lines that the author fills in. They go on writing in the new one. */
export function AddRowButton({ isDisabled, onClick }: { isDisabled: boolean; onClick: () => void }) {
  const { t } = useTranslation()
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={Plus}
      label={t('assets.workbench.addRow')}
      isDisabled={isDisabled}
      onClick={({ currentTarget }) => {
        const list = currentTarget.previousElementSibling
        flushSync(onClick)
        list?.lastElementChild?.querySelector('input')?.focus()
      }}
      className="-ms-2.5 self-start"
    />
  )
}
