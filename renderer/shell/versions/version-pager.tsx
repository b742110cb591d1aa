/*
 * Shows the versions of a batch as a segmented control and reports the chosen one. The batch and
 * its active index belong to the caller: a choice only calls onSelect, and the selection moves
 * once new props arrive. Each item shows a short ordinal, while its longer accessible name adds
 * the description and the writing state, which the icon conveys by sight alone.
 */
import { SegmentedControl, SegmentedControlItem, Spinner } from '../../kit/index.ts'
import type { MessageKey } from '../i18n/translate.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import type { CandidateBatch, GenerationCandidate } from './candidate-batch.ts'

interface VersionPagerProps {
  batch: CandidateBatch
  /** What a version aims at, where one model writes them all. */
  describe: (candidate: GenerationCandidate) => string | undefined
  onSelect: (index: number) => void
}

/**
 * Looked up by position in the batch, not by session.
 */
const ORDINALS: readonly MessageKey[] = ['editor.gacha.first', 'editor.gacha.second', 'editor.gacha.third']
const STATES = {
  streaming: 'editor.gacha.writing',
  done: 'editor.gacha.written',
  error: 'editor.gacha.failed',
} as const satisfies Record<GenerationCandidate['status'], MessageKey>

/** Leads from version to version, and tells how far each of them is. */
export function VersionPager({ batch: { candidates, activeIndex }, describe, onSelect }: VersionPagerProps) {
  const { t } = useTranslation()
  const ordinalOf = (index: number) => t(ORDINALS[index] ?? ORDINALS[0]!)
  // An absent or empty description is filtered out, so the ordinal then stands alone without a
  // trailing separator.
  const nameOf = (index: number) =>
    [ordinalOf(index), describe(candidates[index]!)].filter(Boolean).join(' · ')
  return (
    <SegmentedControl
      size="sm"
      label={nameOf(activeIndex)}
      value={String(activeIndex)}
      onChange={(value) => onSelect(Number(value))}
    >
      {candidates.map(({ sessionId, status }, index) => (
        <SegmentedControlItem
          key={sessionId}
          value={String(index)}
          label={ordinalOf(index)}
          aria-label={`${nameOf(index)} · ${t(STATES[status])}`}
          icon={
            status === 'streaming' ? (
              <Spinner size="sm" />
            ) : (
              <span
                className={`size-1.5 rounded-full ${status === 'error' ? 'bg-(--color-error)' : 'bg-(--color-icon-secondary)'}`}
              />
            )
          }
        />
      ))}
    </SegmentedControl>
  )
}
