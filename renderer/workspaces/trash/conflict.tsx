/*
 * Lets the author settle a row whose texts differ between two computers, text by text. Conflict
 * reads the current view and hands it to Comparison; without one it shows a small panel that tells
 * of a vanished conflict or a failed read. Comparison turns each text into a Question, keeps one
 * Choice per column in an unsaved form, and looks up the words of a choice only when it draws or
 * saves. A new evidenceId brings fresh first choices to the form, and saving sends the evidenceId
 * of the view on screen with the merged texts.
 */
import { Cloud, Monitor } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import type { DataKind } from '../../../shared/requests/index.ts'
import type { ConflictingText, NamedRow, SyncConflictView } from '../../../shared/sync/conflicts.ts'
import { Button, Heading, SegmentedControl, SegmentedControlItem } from '../../kit/index.ts'
import {
  ErrorState,
  formatNotificationTime,
  quillVane,
  RequiredChoice,
  RequiredFields,
  StatusMessage,
  Textarea,
  useAction,
  useRead,
  useSyncHealthStore,
  useTranslation,
  useUnsavedForm,
} from '../../shell/index.ts'
import { isOneLine, nameOfColumn, nameOfRow } from './column-names.ts'
import { Differences } from './differences.tsx'
import { joinTexts } from './join-texts.ts'
import { TrashPanel } from './trash-panel.tsx'

/** Either side may be written on while it is open here, deleted, or brought back. */
export const SHOWS_QUESTIONS: readonly DataKind[] = [
  'conflicts',
  'novels',
  'outline',
  'assets',
  'relationships',
  'ledger',
  'plotlines',
  'memories',
  'style',
  'skills',
]

interface ConflictProps {
  conflict: NamedRow
  onClose: () => void
}

/** Something that says different things on two computers, and its author decides. */
export function Conflict({ conflict, onClose }: ConflictProps) {
  const { t, lang } = useTranslation()
  const { id, novelTitle, createdAt } = conflict
  const {
    value: view,
    error,
    refresh,
  } = useRead(`trash:conflict:${id}`, () => quillVane.readSyncConflict({ id }), { shows: SHOWS_QUESTIONS })
  const about = [novelTitle, formatNotificationTime(createdAt, lang)].filter(Boolean).join(' · ')
  // A view that is there is shown even if error is set too, so the messages below are only for
  // when there is nothing to compare.
  if (view) return <Comparison view={view} about={about} refresh={refresh} onClose={onClose} />
  return (
    <TrashPanel title={nameOfRow(conflict, t).name} about={about} onClose={onClose}>
      {view === null && <p>{t('trash.conflictGone')}</p>}
      {error !== undefined && (
        <ErrorState action={<Button label={t('common.retry')} clickAction={refresh} />}>
          {t('trash.recoveryLoadFailed')}
        </ErrorState>
      )}
    </TrashPanel>
  )
}

interface ComparisonProps {
  view: SyncConflictView
  about: string
  refresh: () => Promise<unknown>
  onClose: () => void
}

type Side = 'mine' | 'theirs' | 'both'
/** One side as it says by now, or what its author has typed. */
type Choice = { side: Side } | { text: string }

const USES = {
  mine: 'trash.useMine',
  theirs: 'trash.useTheirs',
  both: 'trash.useBoth',
  typed: 'trash.useText',
} as const

interface Question extends ConflictingText {
  /** Absent where one of them has to stand alone. */
  both?: string
  /** Nothing is chosen for the author unless it holds all that either has written, once. */
  first: Choice | null
}

/**
 * A joined text is offered only where two texts can stand in one: a title or a text marked isWhole
 * gets neither a joined version nor a first choice. For the rest the join is always on offer, but
 * it is chosen in advance only when joinTexts calls it plain.
 */
function questionOf(text: ConflictingText): Question {
  if (text.isWhole || isOneLine(text.column)) return { ...text, first: null }
  const { text: both, isPlain } = joinTexts(text.mine, text.theirs)
  return { ...text, both, first: isPlain ? { side: 'both' } : null }
}

const firstChoices = (questions: readonly Question[]): Record<string, Choice | null> =>
  Object.fromEntries(questions.map(({ column, first }) => [column, first]))

/**
 * A side is looked up in the question at the moment of use, so { side: 'theirs' } follows the
 * other computer when it writes on, while typed text stays as it was typed. The fallback is there
 * because both can be absent.
 */
const textOf = (question: Question, choice: Choice): string =>
  'text' in choice ? choice.text : (question[choice.side] ?? '')

function Comparison({ view, about, refresh, onClose }: ComparisonProps) {
  const { t } = useTranslation()
  const { id, evidenceId, texts } = view
  const questions = useMemo(() => texts.map(questionOf), [texts])
  const form = useUnsavedForm(`quillVane_syncChoice:${id}`, firstChoices(questions))
  const { catchUp } = form
  // The view the form was last matched to. The effect compares evidence ids with it, so neither
  // the first render nor a new view object with the same evidence disturbs what the author has
  // chosen.
  const compared = useRef(view)
  useEffect(() => {
    if (compared.current.evidenceId === view.evidenceId) return
    compared.current = view
    catchUp(firstChoices(questions))
  }, [view, questions, catchUp])
  // Kept in the order of the questions, because choices[at] is paired with questions[at] further
  // down. A column without an entry counts as undecided.
  const choices = questions.map(({ column }) => form.fields[column] ?? null)
  // Finds one wording for the button. Two texts both set to mine leave a single entry, and the
  // button says useMine; one mine and one theirs leave two, and it falls back to typed. An
  // undecided text counts as typed as well.
  const uses = new Set(choices.map((choice) => (choice && 'side' in choice ? choice.side : 'typed')))
  const [use = 'typed'] = uses.size === 1 ? uses : []
  const saving = useAction(async () => {
    // The assertion that no choice is null leans on the button, which checks the validity of the
    // form before it runs this.
    const chosen = questions.map((question, at) => [question.column, textOf(question, choices[at]!)])
    try {
      await quillVane.resolveSyncConflict({
        id,
        evidenceId,
        choice: 'merged',
        mergedJson: JSON.stringify(Object.fromEntries(chosen)),
      })
    } catch (error) {
      // Reads the row again before the error is passed on, so the author decides anew on what
      // stands there by now. Rethrowing keeps the lines below from running and lets useAction
      // report the failure.
      await refresh()
      throw error
    }
    // Reached only once the decision is saved; after a failure the panel stays open with the
    // choices in it.
    form.end()
    // The notice of it goes with it.
    void useSyncHealthStore.getState().refresh()
    onClose()
  }, 'trash.conflictFailed')
  const isDecided = !choices.includes(null)
  const fields = useRef<HTMLFormElement>(null)
  return (
    <TrashPanel
      title={nameOfRow(view, t).name}
      about={about}
      onClose={onClose}
      footer={
        <>
          {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
          <div className="flex items-center gap-4">
            <span className="grow">{t(isDecided ? 'trash.conflictNote' : 'trash.conflictOpen')}</span>
            <Button
              variant="primary"
              label={t(USES[use])}
              isLoading={saving.isPending}
              onClick={() => {
                // The button stays enabled while something is undecided. The browser's own
                // validation then points to what is missing, and nothing is saved.
                if (fields.current?.reportValidity()) void saving.run()
              }}
            />
          </div>
        </>
      }
    >
      <RequiredFields ref={fields}>
        {questions.map((question, at) => {
          const { column, mine, theirs, both, isWhole } = question
          const label = nameOfColumn(column, t)
          const choice = choices[at] ?? null
          // Changes this column alone. Typing replaces a side with { text }, after which none of
          // the segments is selected; picking a side again replaces the typed text.
          const choose = (next: Choice) => form.change({ [column]: next })
          return (
            <section key={column} className="flex flex-col gap-4 not-first:mt-10">
              {questions.length > 1 && (
                <Heading level={3} accessibilityLevel={3}>
                  {label}
                </Heading>
              )}
              <RequiredChoice isMissing={!choice}>
                <SegmentedControl
                  label={label}
                  value={choice && 'side' in choice ? choice.side : ''}
                  onChange={(side) => choose({ side: side as Side })}
                  className="self-start"
                >
                  <SegmentedControlItem value="mine" icon={Monitor} label={t('trash.mine')} />
                  <SegmentedControlItem value="theirs" icon={Cloud} label={t('trash.theirs')} />
                  {both !== undefined && <SegmentedControlItem value="both" label={t('trash.both')} />}
                </SegmentedControl>
              </RequiredChoice>
              {choice &&
                (isWhole ? (
                  <p className="manuscript whitespace-pre-wrap">{textOf(question, choice)}</p>
                ) : (
                  <Textarea
                    label={t('trash.chosen')}
                    isLabelHidden
                    width="100%"
                    autoSize
                    className="[&_textarea]:[font-family:var(--font-family-manuscript)]"
                    value={textOf(question, choice)}
                    isDisabled={saving.isPending}
                    onChange={(typed) => choose({ text: typed })}
                  />
                ))}
              <Differences mine={mine} theirs={theirs} />
            </section>
          )
        })}
      </RequiredFields>
    </TrashPanel>
  )
}
