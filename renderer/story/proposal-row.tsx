/*
 * Shows a proposal with its evidence and lets the author decide on it. Each decision runs through
 * decide, which locks the buttons, awaits the call, keeps a notice when it didn't work out and
 * then tells the parent. Attaching takes two steps: the first button only opens a list of
 * plotlines, and a pick from that list makes the call. The row doesn't hide itself after a
 * decision; that is left to the parent.
 */
import { useState } from 'react'
import type { Plotline, PlotlineProposal } from '../../shared/story/index.ts'
import { Button } from '../kit/index.ts'
import { chapterName, quillVane, StatusMessage, useTranslation } from '../shell/index.ts'

interface ProposalRowProps {
  proposal: PlotlineProposal
  /** Those that it could be a part of. */
  plotlines: readonly (Plotline & { lifecycleStatus?: string })[]
  /** Also when somebody else was quicker, or has deleted what it needs. */
  onDecided: () => unknown
}

/**
 * Each name is also the last part of a message key, so a new one needs a text under
 * assets.plotlines.proposals. Only failed is shown as an error, the others as warnings.
 */
type Notice = 'gone' | 'noLines' | 'failed'

/** A plotline that the assistant has found in a chapter: its author makes it one, adds it to another, or lets it go. */
export function ProposalRow({ proposal, plotlines, onDecided }: ProposalRowProps) {
  const { t } = useTranslation()
  const [isBusy, setBusy] = useState(false)
  const [isPicking, setPicking] = useState(false)
  const [notice, setNotice] = useState<Notice>()
  const { id: proposalId, suggestedName, sourceChapterTitle, sourceChapterOrderIndex: order } = proposal
  // A plotline that comes without a lifecycleStatus counts as open.
  const isOpen = ({ lifecycleStatus }: ProposalRowProps['plotlines'][number]) =>
    lifecycleStatus !== 'resolved' && lifecycleStatus !== 'abandoned'
  // Finished plotlines can still be picked, but stand after the open ones, and within both parts
  // the given order stays. With A resolved, B open and C abandoned, the list reads B, A, C.
  const targets = [...plotlines.filter(isOpen), ...plotlines.filter((line) => !isOpen(line))]

  async function decide(decision: () => Promise<{ status: string }>) {
    // While one call is running, a further decision is dropped.
    if (isBusy) return
    setBusy(true)
    setNotice(undefined)
    try {
      const { status } = await decision()
      // A proposal that is gone comes back as a status and not as an exception. The list then
      // stays as it was, and so it does after a failure; any other status closes it.
      if (status === 'gone') setNotice('gone')
      else setPicking(false)
    } catch {
      setNotice('failed')
    } finally {
      // Runs after success, gone and failure alike, so the parent can bring its data up to date in
      // each case. Its result isn't awaited: the buttons are released without waiting for what the
      // parent starts.
      onDecided()
      setBusy(false)
    }
  }

  const chapter =
    order === null
      ? t('assets.plotlines.proposals.chapterGone')
      : chapterName({ orderIndex: order, title: sourceChapterTitle ?? '' }, t)
  // Cancel and discard take these props as they are, so both still work when the chapter is gone
  // and nothing else does.
  const button = { size: 'sm', isDisabled: isBusy } as const
  // A plotline begins in a chapter: without one, the proposal can only go.
  const takesLine = { ...button, isDisabled: isBusy || order === null }
  return (
    <div className="flex flex-col gap-2">
      <p className="manuscript font-semibold wrap-anywhere">{suggestedName}</p>
      <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {t('assets.plotlines.proposals.fromChapter')} {chapter}
      </p>
      {proposal.intentSummary && <p className="wrap-anywhere">{proposal.intentSummary}</p>}
      <p className="wrap-anywhere">{proposal.entrySummary}</p>
      {proposal.supportingQuote && (
        <p className="wrap-anywhere text-(--color-text-secondary)">
          {t('assets.plotlines.proposals.evidence')} {proposal.supportingQuote}
        </p>
      )}
      {notice && (
        <StatusMessage tone={notice === 'failed' ? 'error' : 'warning'}>
          {t(`assets.plotlines.proposals.${notice}`)}
        </StatusMessage>
      )}
      {isPicking ? (
        <div className="flex flex-col gap-2">
          <p id={`pick-${proposalId}`}>{t('assets.plotlines.proposals.pickLine')}</p>
          <ul aria-labelledby={`pick-${proposalId}`} className="max-h-48 overflow-y-auto">
            {targets.map(({ id: plotlineId, name }) => (
              <li key={plotlineId}>
                <Button
                  {...takesLine}
                  variant="ghost"
                  label={name}
                  onClick={() =>
                    void decide(() => quillVane.attachPlotlineProposal({ proposalId, plotlineId }))
                  }
                />
              </li>
            ))}
          </ul>
          <div>
            <Button {...button} label={t('common.cancel')} onClick={() => setPicking(false)} />
          </div>
        </div>
      ) : (
        <div className="flex flex-wrap items-center gap-2">
          <Button
            {...takesLine}
            variant="primary"
            label={t('assets.plotlines.proposals.attach')}
            onClick={() => {
              // With no plotlines to pick from, the three buttons stay and the notice says why.
              // Otherwise the list opens and an older notice is cleared.
              setNotice(targets.length ? undefined : 'noLines')
              setPicking(targets.length > 0)
            }}
          />
          <Button
            {...takesLine}
            variant="secondary"
            label={t('assets.plotlines.proposals.acceptAsNew')}
            onClick={() => void decide(() => quillVane.acceptPlotlineProposalAsNew({ proposalId }))}
          />
          <span className="grow" />
          <Button
            {...button}
            variant="ghost"
            label={t('assets.plotlines.proposals.discard')}
            onClick={() => void decide(() => quillVane.discardPlotlineProposal({ proposalId }))}
          />
        </div>
      )}
    </div>
  )
}
