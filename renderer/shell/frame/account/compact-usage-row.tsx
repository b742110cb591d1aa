/*
 * Shows used storage as a bar with the sizes above it and one line below: what remains while the
 * level is `ok`, a warning text otherwise. Level and labels are worked out anew from the same two
 * byte counts on each drawing.
 */
import { Progress } from '../../../kit/index.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { storageLevel, storageLine } from './storage-usage.ts'

const VARIANTS = { ok: 'neutral', warn: 'warning', full: 'error' } as const

/** How much of the account's cloud storage is used. */
export function CompactUsageRow({ usedBytes, limitBytes }: { usedBytes: number; limitBytes: number }) {
  const { t, lang } = useTranslation()
  // Judged on the exact ratio, while `percent` is rounded: 996 of 1000 bytes fills the bar to 100
  // but is still `warn`, not `full`.
  const level = storageLevel(usedBytes, limitBytes)
  const { usedLabel, limitLabel, remainingLabel, percent } = storageLine(usedBytes, limitBytes, lang)
  // Shared with `aria-valuetext`, so a screen reader is given the sizes that are on screen.
  const amounts = `${usedLabel} / ${limitLabel}`
  return (
    <div className="flex flex-col gap-1.5 text-(length:--text-supporting-size) leading-5">
      <div className="flex justify-between gap-3">
        <span>{t('account.storage')}</span>
        <span className="tabular-nums">{amounts}</span>
      </div>
      <Progress
        label={t('account.storage')}
        isLabelHidden
        value={percent}
        variant={VARIANTS[level]}
        aria-valuetext={amounts}
      />
      {level === 'ok' ? (
        <div className="flex justify-between gap-3 text-(--color-text-secondary)">
          <span>{t('account.storageRemaining', { size: remainingLabel })}</span>
          <span className="tabular-nums">{t('account.storageUsedPercent', { percent })}</span>
        </div>
      ) : (
        <div className={level === 'full' ? 'text-(--color-text-error)' : 'text-(--color-text-warning)'}>
          {t(level === 'full' ? 'account.storageFull' : 'account.storageWarn')}
        </div>
      )}
    </div>
  )
}
