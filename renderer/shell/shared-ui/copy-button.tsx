/*
 * Writes `text` to the clipboard and keeps the result in `outcome`, which sets the button's icon
 * and label and the words of the status element. After `SETTLE_MS` a single timer, cleared on
 * unmount, puts everything back.
 */
import { Check, Copy } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button, VisuallyHidden } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'

const SETTLE_MS = 2000

/** Says itself what came of it. */
export function CopyButton({
  text,
  label,
  isIconOnly,
}: {
  text: string
  label?: string
  isIconOnly?: boolean
}) {
  const { t } = useTranslation()
  const [outcome, setOutcome] = useState<'copied' | 'failed'>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  async function copy(): Promise<void> {
    // A refused write becomes `false` here, so it is shown as a failure instead of rejecting
    // `copy`.
    const copied = await navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    )
    setOutcome(copied ? 'copied' : 'failed')
    // Without this, a second press after 1500 ms would lose its message 500 ms later, when the
    // first timer ends.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setOutcome(undefined), SETTLE_MS)
  }

  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        isIconOnly={isIconOnly}
        icon={outcome === 'copied' ? Check : Copy}
        label={outcome === 'copied' ? t('common.copied') : (label ?? t('common.copy'))}
        isDisabled={text === ''}
        onClick={() => void copy()}
      />
      <span role="status">
        {outcome === 'failed' && (
          <span className="text-(length:--text-supporting-size) text-(--color-text-error)">
            {t('common.copyFailed')}
          </span>
        )}
        {outcome === 'copied' && <VisuallyHidden>{t('common.copied')}</VisuallyHidden>}
      </span>
    </>
  )
}
