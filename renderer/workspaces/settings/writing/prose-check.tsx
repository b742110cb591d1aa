/*
 * Edits two app preferences, the lint sensitivity and the banned words, and warns when the lint
 * lens reports something disabled or unavailable. Both controls show the stored values and write
 * back through patch, one key at a time. The status decides the warnings alone: the controls stay
 * usable beneath them.
 */
import { withAuthorWord } from '../../../../shared/lint/words/author-words.ts'
import { CUSTOM_BANNED_WORDS_MAX, type LintSensitivity } from '../../../../shared/preferences/index.ts'
import { SegmentedControl, SegmentedControlItem } from '../../../kit/index.ts'
import {
  type MessageKey,
  StatusMessage,
  useAppPreferencesStore,
  useLintLensStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { WordList } from './word-list.tsx'

/**
 * Each level holds its label first and its hint second: the segments read index 0, the row's
 * description index 1. The satisfies clause makes a level added to LintSensitivity a type error
 * until it has both texts.
 */
const SENSITIVITIES = {
  low: ['textLint.sensitivity.low', 'textLint.sensitivity.lowHint'],
  medium: ['textLint.sensitivity.medium', 'textLint.sensitivity.mediumHint'],
  high: ['textLint.sensitivity.high', 'textLint.sensitivity.highHint'],
} as const satisfies Record<LintSensitivity, readonly [MessageKey, MessageKey]>

/**
 * Object.keys gives these keys in the order they are written, so the segments run low, medium,
 * high.
 */
const LINT_SENSITIVITIES = Object.keys(SENSITIVITIES) as LintSensitivity[]

/** How much the prose check says, and the words that must not stand in the prose. */
export function LintLensSettings() {
  const { t } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  const status = useLintLensStore((lens) => lens.status)
  const { lintSensitivity: sensitivity, customBannedWords: words } = preferences
  // At or above the limit, so that a stored list that is already too long counts as full too.
  const isFull = words.length >= CUSTOM_BANNED_WORDS_MAX
  const add = (word: string) => {
    // The last word tells whether there is anything to store. If [a, b] becomes [a, b, c], the end
    // differs and patch's answer is returned. If the end is still b, nothing is saved, and the
    // true that comes back keeps the list's field from filling again.
    const changed = withAuthorWord(words, word)
    return changed.at(-1) === words.at(-1) || patch({ customBannedWords: changed })
  }
  return (
    <>
      {status?.chapterStatsDisabled && (
        <StatusMessage tone="warning">{t('textLint.settings.degraded')}</StatusMessage>
      )}
      {status?.lexiconUnavailable && (
        <StatusMessage tone="warning">{t('textLint.settings.withoutWords')}</StatusMessage>
      )}
      <SettingsRow
        label={t('textLint.sensitivity')}
        description={t(SENSITIVITIES[sensitivity][1])}
        control={
          <SegmentedControl
            label={t('textLint.sensitivity')}
            value={sensitivity}
            onChange={(value) => {
              // Looking the value up among the known levels narrows it to LintSensitivity without
              // a cast; a value that is none of them changes nothing.
              const chosen = LINT_SENSITIVITIES.find((known) => known === value)
              if (chosen) void patch({ lintSensitivity: chosen })
            }}
          >
            {LINT_SENSITIVITIES.map((level) => (
              <SegmentedControlItem key={level} value={level} label={t(SENSITIVITIES[level][0])} />
            ))}
          </SegmentedControl>
        }
      />
      <WordList
        label={t('textLint.category.banned')}
        description={
          isFull
            ? t('textLint.banned.full', { count: CUSTOM_BANNED_WORDS_MAX })
            : t('textLint.banned.description')
        }
        words={words}
        isFull={isFull}
        emptyText={t('textLint.words.empty')}
        onAdd={add}
        onRemove={(word) => void patch({ customBannedWords: words.filter((listed) => listed !== word) })}
      />
    </>
  )
}
