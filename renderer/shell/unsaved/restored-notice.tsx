import { Button } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { formatFriendlyDate } from '../novel/dates.ts'
import { useClock } from '../novel/use-clock.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'
import type { UnsavedForm } from './use-unsaved-form.ts'

/** Above a form that has opened with words of an earlier time: it says so, and lets the author begin anew. */
export function RestoredNotice({
  form: { keptAt, startOver },
}: {
  form: Pick<UnsavedForm<unknown>, 'keptAt' | 'startOver'>
}) {
  const { t } = useTranslation()
  const now = useClock()
  if (keptAt === undefined) return null
  return (
    <StatusMessage
      className="mb-4"
      action={<Button variant="ghost" size="sm" label={t('common.unsaved.startOver')} onClick={startOver} />}
    >
      {t('common.unsaved.restored', { time: formatFriendlyDate(keptAt, t, now) })}
    </StatusMessage>
  )
}
