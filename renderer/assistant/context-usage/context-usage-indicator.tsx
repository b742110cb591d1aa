/*
 * Draws how much of a model's context window a conversation takes up: a small ring on a button,
 * and a popover with the numbers behind it. `ContextUsageIndicator` works out one ratio from 0 to
 * 1 and hands it to both, so the ring and the details can't disagree about when the warning
 * starts. Nothing here reads or stores data; whatever is shown comes in through the props.
 */
import { TriangleAlert } from 'lucide-react'
import { Button, Heading, Icon, Popover, ProgressBar } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'

/** From here on the conversation is about to be summed up. */
const NEARLY_FULL = 0.8

interface ContextUsage {
  /** Null when the server doesn't say how much it has read. */
  usedTokens: number | null
  /** How much the model reads at once; 0 while nobody knows. */
  maxTokens: number
  /** Counted by the model itself, not by this program. */
  measured: boolean
  /** The conversation was just summed up: how long it is now shows with the next answer. */
  pending: boolean
  /** Of the answer that is on its way, all requests together. */
  cumulativeRunTokens: number | null
  /** Its server takes less than its settings say. */
  isLearned: boolean
}

/** A ring that fills with the conversation, and behind it the numbers. */
export function ContextUsageIndicator(usage: ContextUsage) {
  const { t } = useTranslation()
  const { usedTokens, maxTokens, pending } = usage
  // Stays 0 while the length is pending, the window is unknown, or the usage is null or 0, which
  // also keeps the division away from zero. Otherwise 8,005 of 20,000 tokens gives about 0.4, and
  // 25,000 of 20,000 is cut to 1, so that the ring never runs past its end.
  const ratio =
    pending || maxTokens <= 0 || !usedTokens ? 0 : Math.min(1, Math.max(0, usedTokens / maxTokens))
  return (
    <Popover
      isModal={false}
      placement="above"
      alignment="end"
      width={280}
      label={t('ai.assistant.contextUsage')}
      content={<UsageDetails {...usage} ratio={ratio} />}
    >
      <Button
        variant="ghost"
        size="sm"
        isIconOnly
        icon={<UsageRing ratio={ratio} />}
        label={t('ai.assistant.contextUsage')}
      />
    </Popover>
  )
}

function UsageRing({ ratio }: { ratio: number }) {
  // With `pathLength` 100 the dashes count in percent, whatever the radius: a ratio of 0.4 becomes
  // the dash `40 100`, two fifths of the way round. Changing `r` needs no change to the dashes.
  const ring = { cx: 8, cy: 8, r: 6, fill: 'none', strokeWidth: 2.5, pathLength: 100 }
  // An SVG circle begins at three o'clock; the quarter turn back lets the ring fill from the top.
  // The second circle is left out at 0, since a round line cap would paint a dot even for a dash
  // without length.
  return (
    <svg viewBox="0 0 16 16" aria-hidden="true" className="size-4 -rotate-90">
      <circle {...ring} stroke="var(--color-track)" />
      {ratio > 0 && (
        <circle
          {...ring}
          strokeLinecap="round"
          strokeDasharray={`${ratio * 100} 100`}
          stroke={ratio >= NEARLY_FULL ? 'var(--color-text-warning)' : 'var(--color-text-secondary)'}
          className="transition-[stroke-dasharray] duration-300 ease-out motion-reduce:transition-none"
        />
      )}
    </svg>
  )
}

/**
 * While the length is pending, a sentence replaces the table, the bar and both remarks, because
 * the old count no longer holds. The total of the running answer stands outside that choice and
 * shows whenever it isn't null.
 */
function UsageDetails({
  usedTokens,
  maxTokens,
  measured,
  pending,
  cumulativeRunTokens,
  isLearned,
  ratio,
}: ContextUsage & { ratio: number }) {
  const { t, lang } = useTranslation()
  const tokens = (count: number) => t('ai.assistant.contextTokens', { count: count.toLocaleString(lang) })
  const unknown = t('ai.assistant.contextMaxUnknown')
  const percent = Math.round(ratio * 100)
  // Compares the unrounded ratio, just as the ring does. At 0.796 the text already reads 80%, yet
  // neither of them warns.
  const isNearlyFull = ratio >= NEARLY_FULL
  // Null and 0 are different answers here: null reads as not known, 0 as a real count. The labels
  // also serve as React keys, so no two of them may be the same.
  const rows = [
    [
      t(measured ? 'ai.assistant.contextUsed' : 'ai.assistant.contextEstimated'),
      usedTokens === null ? unknown : tokens(usedTokens),
    ],
    [t('ai.assistant.contextMax'), maxTokens > 0 ? tokens(maxTokens) : unknown],
    [t('ai.assistant.contextPercent'), usedTokens === null ? unknown : `${percent}%`],
  ]
  return (
    <div className="flex flex-col gap-3 p-4">
      <Heading level={4} accessibilityLevel={2}>
        {t('ai.assistant.contextUsage')}
      </Heading>
      {pending ? (
        <p className="text-(--color-text-secondary)">{t('ai.assistant.contextPendingAfterCompact')}</p>
      ) : (
        <>
          <dl className="grid grid-cols-[1fr_auto] gap-x-4 gap-y-1">
            {rows.map(([label, value]) => (
              <div key={label} className="contents">
                <dt className="text-(--color-text-secondary)">{label}</dt>
                <dd className="text-end tabular-nums">{value}</dd>
              </div>
            ))}
          </dl>
          <ProgressBar
            label={t('ai.assistant.contextPercent')}
            isLabelHidden
            value={percent}
            variant={isNearlyFull ? 'warning' : 'accent'}
          />
          {isNearlyFull && (
            <p className="flex items-start gap-1.5 text-(length:--text-supporting-size)">
              <Icon icon={TriangleAlert} size="sm" color="warning" />
              {t('ai.assistant.contextNearFull')}
            </p>
          )}
          {isLearned && (
            <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
              {t('ai.assistant.contextLearned')}
            </p>
          )}
        </>
      )}
      {cumulativeRunTokens !== null && (
        <div className="border-t border-(--color-border) pt-3">
          <p className="flex justify-between gap-4">
            <span className="text-(--color-text-secondary)">{t('ai.assistant.runCumulative')}</span>
            <span className="tabular-nums">{tokens(cumulativeRunTokens)}</span>
          </p>
          <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t('ai.assistant.runCumulativeHint')}
          </p>
        </div>
      )}
    </div>
  )
}
