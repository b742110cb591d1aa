/*
 * Shows a table of word groups, one row for each category and one column for each level, with a
 * switch and a list of words that can be opened. The configuration stays with the caller: the
 * panel resolves it into switch positions, and a switch sends a whole new configuration through
 * onChange. Only what is open and what is typed into the filter is kept here, in the row and in
 * the list.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useId, useState } from 'react'
import {
  BANNED_CATEGORIES,
  BANNED_LEVELS,
  type BannedCategory,
  type BannedLevel,
  type BannedLexiconSelection,
  resolveBannedLexiconSelection,
  withBannedLexiconGroup,
} from '../../../../../shared/lint/index.ts'
import { isBannedLexiconSeedOnly, platformWordsOf } from '../../../../../shared/lint/words/platform-words.ts'
import type { BannedLexiconConfig } from '../../../../../shared/novel/index.ts'
import { Icon, Switch } from '../../../../kit/index.ts'
import { type MessageKey, SearchInput, Tooltip, useTranslation } from '../../../../shell/index.ts'

const LEVEL_KEYS: Record<BannedLevel, MessageKey> = {
  high: 'textLint.level.high',
  general: 'textLint.level.general',
}

interface BannedLexiconPanelProps {
  /**
   * May be null; it is handed as it is to the shared helpers, both for reading the switches and
   * for building the changed configuration.
   */
  config: BannedLexiconConfig | null
  isBusy: boolean
  /**
   * Gets the complete configuration with one group switched, not the change alone.
   */
  onChange: (config: BannedLexiconConfig | null) => void
}

/** The groups of words that platforms object to, each with its switch and what is in it. */
export function BannedLexiconPanel({ config, isBusy, onChange }: BannedLexiconPanelProps) {
  const { t } = useTranslation()
  const selection = resolveBannedLexiconSelection(config)
  return (
    <>
      {isBannedLexiconSeedOnly() && (
        <p className="text-(--color-text-secondary)">{t('textLint.platformWords.seedOnly')}</p>
      )}
      <div aria-hidden="true" className={`${ROW} h-7 text-sm text-(--color-text-secondary)`}>
        <span />
        {BANNED_LEVELS.map((level) => (
          <span key={level}>{t(LEVEL_KEYS[level])}</span>
        ))}
      </div>
      <ul>
        {BANNED_CATEGORIES.map((category) => (
          <CategoryRow
            key={category}
            category={category}
            levels={selection[category]}
            isBusy={isBusy}
            onSwitch={(level, isOn) => onChange(withBannedLexiconGroup(config, { category, level }, isOn))}
          />
        ))}
      </ul>
    </>
  )
}

/**
 * One column for the name and two for the levels, shared by the heading and the rows so that they
 * line up. The 2 has to match the number of levels: a third would wrap onto a new line. It may
 * stand below the panel because it is read only when a component renders.
 */
const ROW = 'grid grid-cols-[minmax(0,1fr)_repeat(2,minmax(0,12.5rem))] items-center'

interface CategoryRowProps {
  category: BannedCategory
  /**
   * May lack an entry for a level or be absent altogether; either shows the switch as off.
   */
  levels: BannedLexiconSelection[BannedCategory]
  isBusy: boolean
  onSwitch: (level: BannedLevel, isOn: boolean) => void
}

function CategoryRow({ category, levels, isBusy, onSwitch }: CategoryRowProps) {
  const { t } = useTranslation()
  // At most one level is open in a row: opening the other replaces it, and pressing the open one
  // closes it. Rows do not affect each other.
  const [openLevel, setOpenLevel] = useState<BannedLevel>()
  // One id is enough for both levels, since only one list is there at a time. The button refers to
  // it only while its own list is open.
  const termsId = useId()
  const name = t(`textLint.platformGroup.${category}`)
  return (
    <li className="border-t border-(--color-border)">
      <div className={`${ROW} h-11`}>
        <span>{name}</span>
        {BANNED_LEVELS.map((level) => {
          // A group without words keeps its switch disabled and shows a text in place of the
          // button, so that no empty list can be opened.
          const count = platformWordsOf(category, level).length
          const isOpen = openLevel === level
          // Names the category and the level for assistive technology, since the label of the
          // switch is hidden and the button shows just a count.
          const group = `${name} · ${t(LEVEL_KEYS[level])}`
          const size = t('textLint.project.termCount', { count })
          return (
            <span key={level} className="flex items-center gap-2">
              <Tooltip content={t(`textLint.project.levelHint.${level}`)}>
                <Switch
                  size="sm"
                  label={group}
                  isLabelHidden
                  value={levels?.[level] ?? false}
                  isDisabled={isBusy || count === 0}
                  onChange={(isOn) => onSwitch(level, isOn)}
                />
              </Tooltip>
              {count === 0 ? (
                <span className="text-sm text-(--color-text-secondary)">{t('textLint.project.noTerms')}</span>
              ) : (
                <button
                  type="button"
                  aria-label={`${group} · ${size}`}
                  aria-expanded={isOpen}
                  aria-controls={isOpen ? termsId : undefined}
                  className="flex items-center gap-0.5 rounded-(--radius-inner) text-sm text-(--color-text-secondary)"
                  onClick={() => setOpenLevel(isOpen ? undefined : level)}
                >
                  {size}
                  <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
                </button>
              )}
            </span>
          )
        })}
      </div>
      {openLevel && <TermList key={openLevel} id={termsId} terms={platformWordsOf(category, openLevel)} />}
    </li>
  )
}

/**
 * The row gives the list its level as key, so that the filter starts empty when the other level is
 * opened.
 */
function TermList({ id, terms }: { id: string; terms: readonly string[] }) {
  const { t } = useTranslation()
  const [filter, setFilter] = useState('')
  // Spaces around the filter do not count. A filter of spaces alone shows the whole list and no
  // count of matches.
  const wanted = filter.trim()
  // Finds the filter anywhere in a word, with upper and lower case kept apart.
  const shown = terms.filter((term) => term.includes(wanted))
  return (
    <div id={id} className="pb-3">
      <SearchInput
        size="sm"
        label={t('textLint.project.filter')}
        placeholder={t('textLint.project.filter')}
        wrapClassName="w-60"
        value={filter}
        onChange={setFilter}
        onClear={() => setFilter('')}
      />
      <ul lang="zh-CN" className="mt-2 grid grid-cols-[repeat(auto-fill,minmax(7rem,1fr))] gap-x-3 gap-y-0.5">
        {shown.map((term) => (
          <li key={term}>{term}</li>
        ))}
      </ul>
      {wanted !== '' && (
        <p role="status" className="mt-1 text-sm text-(--color-text-secondary)">
          {shown.length > 0
            ? t('textLint.project.filterMatchCount', { count: shown.length })
            : t('textLint.project.filterNoMatch')}
        </p>
      )}
    </div>
  )
}
