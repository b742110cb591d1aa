/*
 * Edits the states of an asset as pairs of facet and value, with a note under a row on when its
 * state began or will begin. A row with a stored state keeps its facet fixed and can be emptied; a
 * new row lets the facet be typed or suggested and can be taken out. Edits build a new list from
 * the current rows and pass it to onChange. StateNote reads the row and the frontier to choose its
 * text, and reports the chosen verb back through the same replace.
 */
import { MAX_STATE_FACET_CHARS, MAX_STATE_VALUE_CHARS } from '../../../../../shared/story/index.ts'
import { Button, SegmentedControl, SegmentedControlItem, TextInput } from '../../../../kit/index.ts'
import { type Language, useTranslation } from '../../../../shell/index.ts'
import { describeStateOrigin } from '../../detail/ledger-sections.tsx'
import { isChangedState, isRepeatedFacet, newStateRow, type StateRow } from '../asset-form.ts'
import { AddRowButton } from './add-row-button.tsx'
import { COMMON_FACETS } from './state-facets.ts'
import { SuggestionField } from './suggestion-field.tsx'

interface AssetStateFieldsProps {
  rows: readonly StateRow[]
  /** The last chapter with text; 0 when there is none. A change of the story happens there. */
  frontier: number
  /**
   * Picks the list of suggested facets, so it has to be one of the keys of COMMON_FACETS.
   */
  language: Language
  isDisabled: boolean
  onChange: (rows: StateRow[]) => void
}

/** How things stand with the asset, one line each. */
export function AssetStateFields({ rows, frontier, language, isDisabled, onChange }: AssetStateFieldsProps) {
  const { t } = useTranslation()
  // Matches by object identity and keeps the key, so the edited row stays the same list item and
  // its input keeps the focus. It copies the rows of this render, so two calls in a row would not
  // add up.
  const replace = (row: StateRow, part: Partial<StateRow>) =>
    onChange(rows.map((other) => (other === row ? { ...row, ...part } : other)))
  // The close button has two meanings. On a stored row it sets the value to '', which marks the
  // state for clearing, and it is disabled once the value is empty; on a new row it filters the
  // row out. Suggestions leave out facets that any row already has, compared exactly, while
  // isRepeatedFacet decides when a typed one is shown as an error.
  return (
    <>
      <ul className="flex flex-col gap-3">
        {rows.map((row) => (
          <li key={row.key} className="flex flex-col gap-1">
            <div className="flex items-start gap-1.5">
              {row.stored ? (
                <span className="flex min-h-8 w-31 shrink-0 items-center rounded-(--radius-element) bg-(--color-background-muted) px-2.5 py-1 wrap-anywhere">
                  {row.facet}
                </span>
              ) : (
                <SuggestionField
                  label={t('assets.workbench.stateFacetPlaceholder')}
                  placeholder={t('assets.workbench.stateFacetPlaceholder')}
                  isLabelHidden
                  width={124}
                  maxLength={MAX_STATE_FACET_CHARS}
                  value={row.facet}
                  isDisabled={isDisabled}
                  suggestions={COMMON_FACETS[language].filter(
                    (name) => !rows.some(({ facet }) => facet === name),
                  )}
                  status={
                    isRepeatedFacet(rows, row)
                      ? { type: 'error', message: t('assets.workbench.stateFacetRepeated') }
                      : undefined
                  }
                  onValueChange={(facet) => replace(row, { facet })}
                  className="shrink-0"
                />
              )}
              <TextInput
                label={row.stored ? row.facet : t('assets.workbench.stateValuePlaceholder')}
                placeholder={t('assets.workbench.stateValuePlaceholder')}
                isLabelHidden
                width="100%"
                maxLength={MAX_STATE_VALUE_CHARS}
                value={row.value}
                isDisabled={isDisabled}
                onChange={(value) => replace(row, { value })}
                className="min-w-0 grow"
              />
              <Button
                variant="ghost"
                isIconOnly
                icon="close"
                isDisabled={isDisabled || (row.stored !== null && row.value === '')}
                label={t(row.stored ? 'assets.workbench.stateClearRow' : 'assets.workbench.stateRemoveRow')}
                onClick={() =>
                  row.stored ? replace(row, { value: '' }) : onChange(rows.filter((other) => other !== row))
                }
              />
            </div>
            <StateNote row={row} frontier={frontier} onVerbChange={(verb) => replace(row, { verb })} />
          </li>
        ))}
      </ul>
      <AddRowButton isDisabled={isDisabled} onClick={() => onChange([...rows, newStateRow()])} />
    </>
  )
}

interface StateNoteProps {
  row: StateRow
  frontier: number
  onVerbChange: (verb: StateRow['verb']) => void
}

/** Since when the state holds, or will hold once it is saved. */
function StateNote({ row, frontier, onVerbChange }: StateNoteProps) {
  const { t } = useTranslation()
  const { stored, value, verb } = row
  const now = t('assets.workbench.fromChapter', { index: frontier })
  // An unchanged row tells where its stored state came from, and a new one tells nothing. A
  // changed stored row that is blank announces the clearing. With frontier 12, a stored value
  // rewritten as 'record' shows the text for chapter 12, and as 'revise' shows no note. A new row
  // gets none either, because its chapter already stands on the control.
  const note = !isChangedState(row)
    ? stored && describeStateOrigin(stored.sourceChapter?.orderIndex, t)
    : stored && value.trim() === ''
      ? t('assets.workbench.statePendingClear')
      : verb === 'record' && stored && frontier > 0
        ? now
        : undefined
  // The choice between the verbs makes sense just for a changed row with text and a story that has
  // a chapter to place it in. At frontier 0 or with a blank value the control is left out and the
  // verb stays as it is.
  const isAsked = isChangedState(row) && value.trim() !== '' && frontier > 0
  if (!note && !isAsked) return null
  // The control reports a plain string, so everything except 'record' is taken as 'revise' to fit
  // the verb's type. The labels depend on stored: a new row chooses between the start and the
  // frontier chapter, a stored one between revising and recording.
  return (
    <div className="flex items-center gap-2 text-(length:--text-supporting-size)/(--text-supporting-leading) text-(--color-text-secondary)">
      {isAsked && (
        <SegmentedControl
          size="sm"
          label={t('assets.workbench.stateVerbLabel')}
          value={verb}
          onChange={(chosen) => onVerbChange(chosen === 'record' ? 'record' : 'revise')}
        >
          <SegmentedControlItem
            value="revise"
            label={t(stored ? 'assets.workbench.stateVerbRevise' : 'assets.detail.fromStart')}
          />
          <SegmentedControlItem value="record" label={stored ? t('assets.workbench.stateVerbRecord') : now} />
        </SegmentedControl>
      )}
      {note}
    </div>
  )
}
