/*
 * A press opens the templates view of the references with NEW_TEMPLATE as the template, but only
 * if requireSignedInAccount returns a truthy value; otherwise the button does not navigate.
 */
import { useNavigate } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { requireSignedInAccount, useTranslation } from '../../../shell/index.ts'
import { NEW_TEMPLATE } from '../search.ts'

export function NewTemplateButton() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  return (
    <Button
      icon={Plus}
      label={t('templates.create')}
      onClick={() => {
        if (requireSignedInAccount())
          void navigate({ to: '/references', search: { view: 'templates', template: NEW_TEMPLATE } })
      }}
    />
  )
}
