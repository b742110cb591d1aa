/*
 * Renders a short notice whose texts all come from translation keys and whose one piece of state
 * is whether it has been closed.
 */
import { Info } from 'lucide-react'
import { useId, useState } from 'react'
import { Button, Icon } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'

/** Before a book is taken apart: what the assistant needs for it. It stays away once its author has closed it. */
export function DeconstructionTips() {
  const { t } = useTranslation()
  // Ties the aside to its title through aria-labelledby; useId keeps the id unique even if two of
  // these notes are on the page at once.
  const id = useId()
  // Lives in the component alone, so closing lasts as long as this instance is mounted: a fresh
  // mount starts at false and shows the tips again.
  const [isClosed, setClosed] = useState(false)
  if (isClosed) return null
  return (
    <aside
      aria-labelledby={id}
      className="mb-2 rounded-(--radius-inner) bg-(--color-background-muted) py-2 ps-3 pe-2 text-(length:--text-supporting-size) leading-5"
    >
      <header className="flex items-center gap-1.5">
        <Icon icon={Info} size="sm" color="secondary" />
        <p id={id} className="grow font-semibold">
          {t('deconstruction.tips.title')}
        </p>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon="close"
          label={t('common.close')}
          onClick={() => setClosed(true)}
        />
      </header>
      <p>
        <span className="font-medium">{t('deconstruction.tips.materialsLabel')}</span> ·{' '}
        {t('deconstruction.tips.localRecommendation')} {t('deconstruction.tips.materials')}
      </p>
      <p>
        <span className="font-medium">{t('deconstruction.tips.focusLabel')}</span> ·{' '}
        {t('deconstruction.tips.focus')}
      </p>
      <p className="text-(--color-text-secondary)">{t('deconstruction.tips.webNotice')}</p>
    </aside>
  )
}
