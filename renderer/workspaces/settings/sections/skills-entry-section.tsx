/*
 * Draws a single row whose button leads to the /skills route; nothing is configured here. The
 * navigation's promise is dropped on purpose with void, since nothing here waits for it.
 */
import { useNavigate } from '@tanstack/react-router'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** Skills have a page of their own. */
export function SkillsEntrySection() {
  const { t } = useTranslation()
  const navigate = useNavigate()
  return (
    <SettingsRow
      label={t('settings.skills.sectionTitle')}
      description={t('settings.skills.sectionDesc')}
      control={
        <Button
          label={t('settings.skills.configureCta')}
          className="@max-[520px]:w-full"
          onClick={() => void navigate({ to: '/skills' })}
        />
      }
    />
  )
}
