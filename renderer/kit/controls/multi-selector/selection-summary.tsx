/*
 * Renders the text or badges that stand for the chosen values on the trigger. An empty choice
 * shows the placeholder whatever the display; badges come next, and only the two text displays let
 * `formatValue` replace their wording. The number of values and the options found for them are
 * passed apart and may differ.
 */
import * as stylex from '@stylexjs/stylex'
import type { ReactNode } from 'react'
import { useTranslator } from '../../messages/provider.tsx'
import { color, font, spacing } from '../../tokens.stylex.ts'
import { optionText, type SelectableOption } from '../options/options.ts'
import { selectorValueStyles } from '../selector/selector-value-styles.ts'
import { Badge } from '../token/badge.tsx'

export type TriggerDisplay = 'count' | 'labels' | 'badges'

interface SelectionSummaryProps {
  display: TriggerDisplay
  /** How many values are chosen; of some the options may not be there yet. */
  count: number
  options: readonly SelectableOption[]
  placeholder?: string
  maxBadges: number
  formatValue?: (options: readonly SelectableOption[]) => ReactNode
}

/**
 * Applies to `labels` alone; badges have their own limit in `maxBadges`.
 */
const MAX_LABELS = 3

const styles = stylex.create({
  badges: { display: 'flex', flexWrap: 'wrap', gap: spacing[1], paddingBlock: spacing[1] },
  more: { color: color.textSecondary, fontWeight: font.weightMedium },
})

/** What the trigger says about the chosen values. */
export function SelectionSummary({
  display,
  count,
  options,
  placeholder,
  maxBadges,
  formatValue,
}: SelectionSummaryProps) {
  const translate = useTranslator()
  if (count === 0) {
    return (
      <span {...stylex.props(selectorValueStyles.text, selectorValueStyles.placeholder)}>{placeholder}</span>
    )
  }
  if (display === 'badges') {
    // Five options with `maxBadges` 3 give three badges and `+2`; three or fewer give no number.
    const others = options.length - maxBadges
    return (
      <span {...stylex.props(styles.badges)}>
        {options.slice(0, maxBadges).map(({ value, label }) => (
          <Badge key={value} variant="neutral" label={label} />
        ))}
        {others > 0 && <span {...stylex.props(styles.more)}>+{others}</span>}
      </span>
    )
  }
  // A function, so that nothing is joined or translated when `formatValue` supplies the text.
  const text = () =>
    display === 'labels' ? joinLabels(options) : translate('@velmor.multiSelector.selectedCount', { count })
  return (
    <span {...stylex.props(selectorValueStyles.text)}>{formatValue ? formatValue(options) : text()}</span>
  )
}

/** The first labels by name, the others by number. */
export function joinLabels(options: readonly SelectableOption[]): string {
  // Four options `a` to `d` leave 4 - 3 = 1 and read `a, b, c, +1`.
  const named = options.slice(0, MAX_LABELS).map(optionText).join(', ')
  const others = options.length - MAX_LABELS
  return others > 0 ? `${named}, +${others}` : named
}
