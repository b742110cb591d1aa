/*
 * Lists unfinished texts of a conversation, each as a fold with a button that prefills the
 * composer and, where allowed, one that discards. A text of kind 'earlier-draft' is described by a
 * further read and drawn as a change or a plan, with its raw words in an inner fold. Other kinds
 * show their raw words at once. After a discard the parent is told through onDiscarded; the rows
 * hold no list of their own to update.
 */
import { useState } from 'react'
import type { LeftText } from '../../../../shared/assistant/index.ts'
import { Button } from '../../../kit/index.ts'
import { quillVane, StatusMessage, useAction, useRead, useTranslation } from '../../../shell/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { Titled } from '../../cards/documents/index.ts'
import { PlanView } from '../../cards/plans/index.ts'
import { ChangeContent, changeTitleKey, namesOf } from '../../cards/world/index.ts'
import { Disclosure } from '../../transcript/disclosure.tsx'

interface LeftTextsProps {
  sessionId: string
  texts: readonly LeftText[]
  onDiscarded: () => void
}

/** What earlier versions left unfinished in this conversation, to be read. */
export const LeftTexts = ({ sessionId, texts, onDiscarded }: LeftTextsProps) =>
  texts.map((text) => <Row key={text.id} sessionId={sessionId} text={text} onDiscarded={onDiscarded} />)

function Row({
  sessionId,
  text: { id: draftId, kind, title, text, canDiscard },
  onDiscarded,
}: Omit<LeftTextsProps, 'texts'> & { text: LeftText }) {
  const { t } = useTranslation()
  const { openAssistantWithComposerPrefill } = useAiAssistantStore()
  // Discarding takes two clicks: the first sets this and changes the label, the second runs the
  // action. Leaving the button clears it, so a later single click cannot discard.
  const [isSure, setSure] = useState(false)
  const isDraft = kind === 'earlier-draft'
  // An empty title also falls back to the general word for a draft, which ?? would not do.
  const called = title || t('ai.assistant.document.kind.draft')
  // onDiscarded follows only a discard that succeeded; after a failure the row stays, with the
  // error below it.
  const discard = useAction(
    () => quillVane.discardDocumentDraft({ sessionId, draftId }).then(onDiscarded),
    'ai.assistant.drafts.discardFailed',
  )
  return (
    <>
      <Disclosure
        label={
          <span className="wrap-anywhere">
            <Titled
              textKey={isDraft ? 'ai.assistant.drafts.left' : 'ai.assistant.drafts.leftNotes'}
              document={{ kind: undefined, title: called }}
            />
          </span>
        }
        action={
          <span className="ms-auto flex shrink-0 gap-1">
            <Button
              size="sm"
              variant="secondary"
              label={t('ai.assistant.drafts.askContinue')}
              onClick={() =>
                openAssistantWithComposerPrefill(
                  t(isDraft ? 'ai.assistant.drafts.finish' : 'ai.assistant.drafts.finishBook', {
                    title: called,
                  }),
                  { sessionId },
                )
              }
            />
            {canDiscard && (
              <Button
                size="sm"
                variant="ghost"
                isDisabled={discard.isPending}
                label={t(isSure ? 'ai.assistant.drafts.confirmDiscard' : 'ai.assistant.drafts.discard')}
                onClick={() => (isSure ? void discard.run() : setSure(true))}
                onBlur={() => setSure(false)}
              />
            )}
          </span>
        }
      >
        {isDraft ? (
          <LeftDraft sessionId={sessionId} draftId={draftId} text={text} />
        ) : (
          <p className={TEXT}>{text}</p>
        )}
      </Disclosure>
      {discard.error && <StatusMessage tone="error">{discard.error}</StatusMessage>}
    </>
  )
}

/**
 * Keeps the line breaks of the raw text, which HTML would otherwise fold into spaces.
 */
const TEXT = 'mt-1 ps-5 wrap-anywhere whitespace-pre-wrap'

/** As the change that it was to be, with the draft itself below, which may say more; or only as it was written. */
function LeftDraft({ sessionId, draftId, text }: { sessionId: string; draftId: string; text: string }) {
  const { t } = useTranslation()
  // The draft's id is part of the key, so that the descriptions of several open rows stay apart.
  const { value: change, error } = useRead(`left-draft:${draftId}`, () =>
    quillVane.describeLeftDraft({ sessionId, draftId }),
  )
  if (change)
    return (
      <div className="mt-1 flex flex-col gap-3 ps-5 text-(length:--text-body-size)">
        {'things' in change ? (
          <>
            <p>
              <Titled
                textKey={changeTitleKey(change, 'proposed')}
                document={{ kind: undefined, title: namesOf(t, change) }}
              />
            </p>
            <ChangeContent change={change} />
          </>
        ) : (
          <PlanView plan={change} />
        )}
        <Disclosure label={t('ai.assistant.document.kind.draft')}>
          <p className={TEXT}>{text}</p>
        </Disclosure>
      </div>
    )
  // Null is an answer, namely that there is no description, and like an error it leads to the raw
  // text. Undefined without an error means the read has not answered yet, so nothing is drawn and
  // the raw text does not flash up before the change.
  return change === null || error !== undefined ? <p className={TEXT}>{text}</p> : null
}
