/*
 * Shows one issue of a chapter, either open with what can be done about it or already decided with
 * a way back. `FindingCard` combines the finding with state shared through `issues`: whether its
 * words are gone from the prose, and the decision being sent. Its buttons start a rewrite, hand
 * the issue to the assistant or record a status. `DecidedFinding` sends the status `open` through
 * the same `useDecision`, which undoes an earlier choice.
 */
import { ArrowRight, Check, Flag, Undo2, WandSparkles } from 'lucide-react'
import type { ProsePlace } from '../../../../../shared/document/index.ts'
import type { ConsistencyFinding, FindingStatus } from '../../../../../shared/review/index.ts'
import { Button, Icon } from '../../../../kit/index.ts'
import {
  chaptersInOrder,
  cn,
  StatusMessage,
  useAppStore,
  useChapterTitles,
  useTranslation,
} from '../../../../shell/index.ts'
import { askAboutChapter } from '../header/ask-about-chapter.ts'
import { type ChapterIssues, useDecision, useStored } from './chapter-issues.ts'
import { RewrittenFinding, useFindingRewrite } from './finding-rewrite.tsx'

interface FindingProps {
  finding: ConsistencyFinding
  issues: ChapterIssues
  /** Of the novel. */
  language: string
}

interface FindingCardProps extends FindingProps {
  /** Where the author has found the words; without it they are meant where they stand first. */
  place?: ProsePlace
  /**
   * Without it the quote is plain text instead of a button, as on the card opened from the prose,
   * where the words are already in view.
   */
  onLocate?: (quote: string) => void
}

/** An issue in full, and what can be done about it. */
export function FindingCard({ finding, issues, language, place, onLocate }: FindingCardProps) {
  const { t } = useTranslation()
  const decision = useDecision(issues)
  // Follows the shared set of ids, so the card changes as soon as the words leave the prose or
  // come back to it.
  const isGone = useStored(issues.gone).has(finding.id)
  const { value: contents } = useChapterTitles(finding.projectId)
  // Until the titles are there the list is empty, so neither the link to the source chapter nor
  // the button for the assistant is shown.
  const chapters = contents ? chaptersInOrder(contents) : []
  const { projectId, quote, evidence, suggestion } = finding
  const own = chapters.find(({ id }) => id === finding.chapterId)
  // A finding without evidence looks for an undefined id, which matches no chapter, and the link
  // to the source is left out.
  const source = chapters.find(({ id }) => id === evidence?.chapterId)
  // Nothing waits for the result here: `decision.isPending` locks the buttons meanwhile, and a
  // failure appears at the foot of the card through `decision.error`.
  const decide = (status: FindingStatus) => void decision.run(finding, status)
  // Spread into the action buttons, so they are locked together while a decision is under way and
  // a second one cannot overtake it. `as const` keeps `sm` a literal type that the button's `size`
  // accepts.
  const button = { size: 'sm', isDisabled: decision.isPending } as const
  // Called on each render whatever the card shows, as hooks must be. `place` tells it which
  // occurrence is meant when the quote stands in the chapter more than once.
  const rewrite = useFindingRewrite(finding, issues, place)
  // Two states steer what is drawn. Once the words are gone, the quote can no longer be located,
  // the explanation gives way to a note, and the author may mark the issue resolved or dismiss it.
  // While a rewrite has a batch, its text replaces the row of buttons, and applying it records the
  // issue as resolved.
  return (
    <>
      <FindingKind finding={finding} />
      {onLocate && !isGone ? (
        <button type="button" title={t('editor.findings.locate')} onClick={() => onLocate(quote)}>
          <Quote text={quote} language={language} />
        </button>
      ) : (
        <Quote text={quote} language={language} />
      )}
      {isGone ? (
        <p>{t('editor.findings.gone')}</p>
      ) : (
        <>
          <p className="wrap-anywhere">
            <span lang={language}>{evidence?.note}</span>
            {source && (
              <Button
                variant="link"
                label={t('editor.findings.openSourceChapter', { order: source.orderIndex })}
                className="ms-1 text-(length:--text-supporting-size)"
                onClick={() => useAppStore.getState().setSelectedChapterId(source.id)}
              />
            )}
          </p>
          {suggestion && (
            <p className="flex gap-1.5 wrap-anywhere">
              <span className="flex h-5 items-center">
                <Icon icon={ArrowRight} size="sm" color="secondary" />
              </span>
              <span lang={language}>{suggestion}</span>
            </p>
          )}
        </>
      )}
      {rewrite.batch ? (
        <RewrittenFinding rewrite={rewrite} language={language} onApplied={() => decide('resolved')} />
      ) : (
        <div className="-mx-1 mt-1 -mb-1 flex flex-wrap gap-0.5">
          {!isGone && (
            <Button
              {...button}
              icon={WandSparkles}
              label={t('editor.rewrite.send')}
              onClick={rewrite.start}
            />
          )}
          {isGone && (
            <Button
              {...button}
              icon={Check}
              label={t('editor.findings.resolved')}
              onClick={() => decide('resolved')}
            />
          )}
          {own && (
            <Button
              {...button}
              variant="ghost"
              label={t('editor.findings.handToAssistant')}
              onClick={() =>
                askAboutChapter(
                  { ...own, projectId },
                  t('editor.findings.request', { quote, note: evidence?.note ?? '' }).trim(),
                )
              }
            />
          )}
          {!isGone && (
            <Button
              {...button}
              variant="ghost"
              label={t('editor.findings.intentional')}
              onClick={() => decide('intentional')}
            />
          )}
          <Button
            {...button}
            variant="ghost"
            label={t('editor.findings.dismiss')}
            onClick={() => decide('dismissed')}
          />
        </div>
      )}
      {decision.error && <StatusMessage tone="error">{decision.error}</StatusMessage>}
    </>
  )
}

/** What the issue is about, with a dot for its weight. */
export function FindingKind({ finding: { type, severity } }: { finding: ConsistencyFinding }) {
  const { t } = useTranslation()
  // The error colour begins at severity 3; a severity of 2 keeps the warning colour. The dot is
  // hidden from screen readers, which get the type as text.
  return (
    <span className="flex items-center gap-1.5 text-(length:--text-supporting-size) leading-5">
      <span
        aria-hidden="true"
        className={cn(
          'size-1.5 shrink-0 rounded-full bg-(--color-warning) forced-colors:bg-[CanvasText]',
          severity >= 3 && 'bg-(--color-error)',
        )}
      />
      {t(`editor.findings.type.${type}`)}
    </span>
  )
}

/**
 * The quote carries the novel's language, which may differ from that of the interface, so that
 * browsers and screen readers treat it accordingly. Long quotes are cut to three lines on screen.
 */
const Quote = ({ text, language }: { text: string; language: string }) => (
  <span lang={language} className="manuscript line-clamp-3 text-start text-[15px] leading-6 wrap-anywhere">
    {text}
  </span>
)

/**
 * Has an entry for `open` as well, because it is indexed with the finding's status, whose type
 * includes it. `as const` keeps the values literal, as message keys.
 */
const DECIDED = {
  open: 'editor.report.issues',
  intentional: 'editor.findings.intentional',
  dismissed: 'editor.findings.dismissed',
  resolved: 'editor.findings.resolved',
} as const

/** What the author has said of an issue, and the way back. */
export function DecidedFinding({ finding, issues, language }: FindingProps) {
  const { t } = useTranslation()
  // This card has its own pending state and error, so taking a decision back locks just its own
  // button.
  const decision = useDecision(issues)
  return (
    <>
      <p className="flex min-h-7 items-center gap-2">
        <Icon icon={Flag} color="secondary" />
        <span className="grow truncate">
          <span lang={language} className="manuscript">
            {finding.quote}
          </span>{' '}
          <span role="status" className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t(DECIDED[finding.status])}
          </span>
        </span>
        <Button
          variant="ghost"
          size="sm"
          icon={Undo2}
          label={t('textLint.card.undo')}
          isDisabled={decision.isPending}
          onClick={() => void decision.run(finding, 'open')}
        />
      </p>
      {decision.error && <StatusMessage tone="error">{decision.error}</StatusMessage>}
    </>
  )
}
