/*
 * Shows signed-in authors a button that opens the form for adding a model provider. The dialog is
 * mounted only while open, so its component state starts afresh each time.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { useAuthStore, useTranslation } from '../../../shell/index.ts'
import { ModelProviderFormDialog } from './provider-dialog.tsx'

export function AddProvider() {
  const { t } = useTranslation()
  const isAuthenticated = useAuthStore((auth) => auth.isAuthenticated)
  const [isOpen, setOpen] = useState(false)
  // Must stay below the hooks, which React needs to run in the same order on every render.
  if (!isAuthenticated) return null
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        icon={Plus}
        label={t('settings.models.addTextModel')}
        onClick={() => setOpen(true)}
        className="-me-2.5"
      />
      {isOpen && <ModelProviderFormDialog onClose={() => setOpen(false)} />}
    </>
  )
}
