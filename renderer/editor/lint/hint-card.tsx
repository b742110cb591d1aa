/*
 * Explains one hint and lets the author mute its term or its whole category, in the current novel
 * or everywhere. A click in a row hands its scope up to the card, which stores a suppression
 * through `quillVane` and remembers the id that comes back. That id drives the undo, which revokes
 * the stored entry and brings the rows back. Which rows are offered depends on whether the excerpt
 * can be muted as a term.
 */
import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import type { LintViolation, StyleScope } from '../../../shared/lint/index.ts'
import { Button } from '../../kit/index.ts'
import {
  cn,
  isComplianceCategory,
  lintCategoryLabelKey,
  quillVane,
  StatusMessage,
  translate,
  useAction,
  useTranslation,
} from '../../shell/index.ts'

interface HintCardProps {
  hint: LintViolation
  projectId: string
  chapterId: string
  chapterTitle: string
}

/**
 * Present only between a suppression that succeeded and its undo. The id names the stored entry to
 * revoke.
 */
interface Muted {
  entryId: string
  /** What was said when it was done. */
  note: string
}

/** What a hint is about, and the ways to hear no more of it. */
export function HintCard({ hint, projectId, chapterId, chapterTitle }: HintCardProps) {
  const { t } = useTranslation()
  const [muted, setMuted] = useState<Muted>()
  const { category, excerpt, ruleId } = hint
  const label = hintLabel(hint)
  // An undefined term stands for the whole category here and in `muting`, so both the rows and the
  // note name it by the category's label.
  const nameOf = (term: string | undefined) =>
    term === undefined ? label : t('textLint.card.term', { word: term })
  // Two choices shape the entry. `run(undefined, 'global')` stores a `category_suppression` with a
  // null `projectId`, while `run(excerpt, 'project')` stores a `term_suppression` bound to this
  // novel. The category goes along in both cases.
  const muting = useAction(async (term: string | undefined, scope: StyleScope) => {
    const { id } = await quillVane.suppressStyleRule({
      scope,
      projectId: scope === 'project' ? projectId : null,
      kind: term === undefined ? 'category_suppression' : 'term_suppression',
      category,
      term,
      label,
      source: { chapterId, chapterTitle, ruleId, quote: excerpt, occurredAt: Date.now() },
    })
    // Reached only once the entry is stored. A rejected call leaves `muted` as it was, so the rows
    // stay in view for another try.
    const what = nameOf(term)
    setMuted({
      entryId: id,
      note: t(scope === 'project' ? 'textLint.card.mutedInNovel' : 'textLint.card.mutedEverywhere', { what }),
    })
  }, 'textLint.card.failed')
  // Takes the entry as an argument and clears it only after the revocation, so a failed undo keeps
  // the note and its button.
  const undoing = useAction(async ({ entryId }: Muted) => {
    await quillVane.revokeStyleProfileEntry(entryId)
    setMuted(undefined)
  }, 'textLint.card.failed')
  // One message at a time: an error from muting hides one from undoing.
  const error = muting.error ?? undoing.error
  return (
    <>
      <h2 className="text-(length:--text-body-size) leading-5 font-semibold">{label}</h2>
      <p className="leading-5">{explain(hint)}</p>
      {isComplianceCategory(category) && (
        <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
          {t('textLint.card.advisory')}
        </p>
      )}
      {/* In one place, so that the card keeps its size under the pointer, which would leave it otherwise. */}
      <div className="mt-2 grid border-t border-(--color-border) pt-2 *:col-start-1 *:row-start-1">
        {muted && (
          <div className="flex items-center justify-between gap-2 self-start">
            <p role="status" className="leading-5 wrap-anywhere">
              {muted.note}
            </p>
            <Button
              variant="ghost"
              size="sm"
              icon={Undo2}
              label={t('textLint.card.undo')}
              isDisabled={undoing.isPending}
              onClick={() => void undoing.run(muted)}
            />
          </div>
        )}
        <div
          className={cn(
            'grid grid-cols-[minmax(0,1fr)_auto_auto] items-center gap-x-1 gap-y-1.5',
            muted && 'invisible',
          )}
        >
          <p className="col-span-full text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {t('textLint.card.mute')}
          </p>
          {(hasTerm(hint) ? [excerpt, undefined] : [undefined]).map((term) => (
            <SuppressRow
              key={term ?? ''}
              what={nameOf(term)}
              label={term === undefined ? t('textLint.card.allOfKind', { kind: label }) : nameOf(term)}
              isBusy={muting.isPending}
              onSuppress={(scope) => void muting.run(term, scope)}
            />
          ))}
        </div>
      </div>
      {error && <StatusMessage tone="error">{error}</StatusMessage>}
    </>
  )
}

/**
 * `label` is the text shown in the row, and `what` is the bare name put into the label of each
 * button. They differ in the row for the whole category, whose text is a phrase around the name.
 */
interface SuppressRowProps {
  what: string
  label: string
  isBusy: boolean
  onSuppress: (scope: StyleScope) => void
}

/**
 * Returns a fragment because its three parts, the text and two buttons, are direct cells of the
 * card's three-column grid. An element around them would take one cell and break the alignment
 * between rows. `isBusy` comes from the one shared `muting` action, so a pending request disables
 * the buttons of all rows.
 */
function SuppressRow({ what, label, isBusy, onSuppress }: SuppressRowProps) {
  const { t } = useTranslation()
  return (
    <>
      <span className="leading-5 wrap-anywhere">{label}</span>
      {(['project', 'global'] as const).map((scope) => {
        const text = t(scope === 'project' ? 'textLint.card.thisNovel' : 'textLint.card.allNovels')
        return (
          <Button
            key={scope}
            variant="secondary"
            size="sm"
            label={t('textLint.card.muteLabel', { what, where: text })}
            isDisabled={isBusy}
            onClick={() => onSuppress(scope)}
          >
            {text}
          </Button>
        )
      })}
    </>
  )
}

/** What the kind of hint is called; one that a newer program has made has only its key. */
export const hintLabel = ({ category }: LintViolation): string =>
  translate(lintCategoryLabelKey(category) ?? category)

/**
 * Ends in a dot, so that only keys below this group match and not a longer name that merely begins
 * alike.
 */
const PLATFORM_GROUP = 'textLint.platformGroup.'

/**
 * A key with the group prefix translates to the name of a group, not to a sentence, so it is set
 * into `textLint.card.platformWord` together with the excerpt. Other keys are already the whole
 * message.
 */
function explain({ messageKey, excerpt }: LintViolation): string {
  // Of a platform word the message names the group.
  return messageKey.startsWith(PLATFORM_GROUP)
    ? translate('textLint.card.platformWord', { word: excerpt, group: translate(messageKey) })
    : translate(messageKey)
}

/** Hints about the shape of sentences, and about a whole chapter, have no words of their own to be muted. */
const hasTerm = ({ category, excerpt }: LintViolation): boolean =>
  excerpt.trim() !== '' &&
  (isComplianceCategory(category) || category === 'phrasing.cliche' || category === 'phrasing.avoid')
