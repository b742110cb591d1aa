/*
 * Offers two rows that start guided tours through the shared tour store. They differ in where the
 * tour begins: the feature tour first leaves the settings for the start page, while the AI quality
 * tour starts where the author is.
 */
import { useNavigate } from '@tanstack/react-router'
import { BookCheck, Compass } from 'lucide-react'
import { useTourStore } from '../../../guide/index.ts'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'

/** The tours that begin here. Those of a page begin on it. */
export function FeatureTourSection() {
  const { t } = useTranslation()
  // The feature tour starts only once the promise from navigate resolves, so the move to "/" comes
  // before the tour. Started together, the tour could look for its page too early.
  const navigate = useNavigate()
  const startTour = useTourStore((tours) => tours.startTour)
  return (
    <>
      <SettingsRow
        label={t('tour.settings.title')}
        description={t('tour.settings.desc')}
        control={
          <Button
            size="sm"
            icon={Compass}
            className="min-w-28"
            label={t('tour.settings.action')}
            onClick={() => void navigate({ to: '/' }).then(() => startTour('feature'))}
          />
        }
      />
      <SettingsRow
        label={t('tour.aiQuality.title')}
        description={t('tour.aiQuality.settings.desc')}
        control={
          <Button
            size="sm"
            icon={BookCheck}
            className="min-w-28"
            label={t('tour.aiQuality.settings.action')}
            onClick={() => startTour('ai-quality')}
          />
        }
      />
    </>
  )
}
