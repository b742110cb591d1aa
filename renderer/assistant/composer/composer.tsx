/*
 * Draws the field for a message to the assistant and decides what Enter does with it: start a run,
 * give the words to a waiting proposal, run the compact command, or refuse. Every edit comes back
 * through onPartsChange, which keeps the parts per session and derives the flags for drawing.
 * submit and dictation read those kept parts, not the drawn state, because they can run ahead of a
 * render. The content itself lives in the editor, so code here changes it through the field's
 * handle, and each such change is reported like typing.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { AssistantScope, InteractionKind } from '../../../shared/assistant/index.ts'
import { TourHelpButton, useAiQualityAutoStart } from '../../guide/index.ts'
import { Button } from '../../kit/index.ts'
import {
  captureAccountStorage,
  cn,
  type MessageKey,
  StatusMessage,
  useAction,
  useTranslation,
} from '../../shell/index.ts'
import { VoiceMic } from '../../voice/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { endMessages } from '../cards/approval/unsent-reason.ts'
import { giveWordsForNo } from '../cards/decisions/index.ts'
import { isCompactCommand } from '../compact-command.ts'
import { SessionContextUsage } from '../context-usage/index.ts'
import {
  appendDictatedText,
  type ComposerPart,
  hasWords,
  type InvocableCommand,
  leadWithCommand,
  serializeComposerParts,
} from '../message/index.ts'
import { useAgentRunRegistry, useAgentRunSelector } from '../runs/index.ts'
import { AddMenu } from './add-menu.tsx'
import { DeconstructionTips } from './books/deconstruction-tips.tsx'
import { ImportBookDialog } from './books/import-book-dialog.tsx'
import { takesBookApart, withBook } from './books/message-about-book.ts'
import { TakenApartElsewhere } from './books/taken-apart-elsewhere.tsx'
import { longWordsOf, WordsNotStored } from './books/words-not-stored.tsx'
import { ComposerModelMenu } from './composer-model-menu.tsx'
import { ComposerView } from './composer-view.tsx'
import { ComposerField, type ComposerFieldHandle, isWritingMessage } from './field/composer-field.tsx'
import { HandoverStrip } from './handover/handover-strip.tsx'
import { OlderFilesButton } from './handover/older-files-button.tsx'
import { useHandover } from './handover/use-handover.ts'
import { referencesOf } from './references/options.ts'
import {
  beginSending,
  holdUnsent,
  isOnItsWay,
  keepUnsent,
  onReturned,
  openUnsent,
  readUnsent,
  settle,
} from './unsent.ts'
import { useCommandSkills } from './use-command-skills.ts'
import { useCompactCommand } from './use-compact-command.ts'
import { useComposerPrefill } from './use-composer-prefill.ts'
import { useMessageLeftOnItsWay } from './use-message-left-on-its-way.ts'
import { useModelChoice } from './use-model-choice.ts'

interface ComposerProps {
  sessionId: string
  scope: AssistantScope
  centered: boolean
  /**
   * Awaited before a run starts. When it rejects, the run is not started and the message counts as
   * unsent.
   */
  persistDraft: () => Promise<void>
  /** What else decides about the answer. */
  controls?: ReactNode
}

/**
 * Where the author writes to the assistant. Whoever has no account signs in first: that loads the page anew, and their words
 * would be gone.
 */
export function Composer(props: ComposerProps) {
  // The check has a component to itself, so without an owner none of the hooks below run.
  return captureAccountStorage().owner === null ? null : <AuthorsComposer {...props} />
}

function AuthorsComposer({ sessionId, scope, centered, persistDraft, controls }: ComposerProps) {
  const { t, lang } = useTranslation()
  const registry = useAgentRunRegistry()
  const isAnswering = useAgentRunSelector(sessionId, (snapshot) => snapshot.isLoading)
  const waitsFor = useAgentRunSelector(sessionId, (snapshot) => snapshot.waitingInteractionKind)
  const models = useModelChoice(sessionId)
  const projectId = scope.scopeType === 'project' ? scope.projectId : undefined
  const field = useRef<ComposerFieldHandle>(null)
  // Read once per mount, as are the first values of the flags below. Another session therefore
  // needs a new mount; a changed sessionId alone would leave the old words in the field.
  const [initialParts] = useState(() => openUnsent(sessionId))
  const [hasContent, setHasContent] = useState(() => hasWords(initialParts))
  const [wasRefused, setRefused] = useState(false)
  const [isAboutBook, setAboutBook] = useState(() => takesBookApart(initialParts))
  const [longWords, setLongWords] = useState(() => longWordsOf(sessionId, initialParts))
  // Returned parts go before what was written meanwhile: with "b" in the field, a returned "a"
  // gives "a", a line break, "b". An empty field gets "a" alone.
  useEffect(() => onReturned(sessionId, (parts) => field.current?.putInFront(parts)), [sessionId])
  useKeyboard(field)
  // The last argument is a function so that the answer comes from the kept parts at the time of
  // asking, not from this render.
  const handover = useHandover(sessionId, persistDraft, () => takesBookApart(readUnsent(sessionId)))
  const isLookedFor = useMessageLeftOnItsWay(sessionId, () => handover.onSent())
  // No messages is not enough: until reading is "ready", an old conversation would look new, too.
  const isNew = useAgentRunSelector(
    sessionId,
    ({ reading, messages }) => reading === 'ready' && messages.length === 0,
  )
  const compaction = useCompactCommand(sessionId, isNew)
  const skills = useCommandSkills(sessionId, scope)
  const commands = [...skills, compaction.command]
  const prefill = useComposerPrefill(sessionId, hasContent, field, commands)
  useAiQualityAutoStart(centered && models.model !== undefined && isNew, hasContent || isAnswering)

  // The editor calls this for every change of content, also for those made through the handle,
  // such as clear().
  const onPartsChange = (parts: ComposerPart[]) => {
    keepUnsent(sessionId, parts)
    setHasContent(hasWords(parts))
    setAboutBook(takesBookApart(parts))
    setLongWords(longWordsOf(sessionId, parts))
    setRefused(false)
    // The command has emptied the field itself, which can come behind its answer.
    if (hasWords(parts)) compaction.clear()
  }

  // A command with refuseBeside can't stand beside other words. It then says so itself, and the
  // field stays as it is.
  const lead = ({ name, refuseBeside }: InvocableCommand) => {
    if (refuseBeside && hasContent) return refuseBeside()
    field.current?.change((parts) => leadWithCommand(parts, name, commands))
    field.current?.focus()
  }

  const takeDictated = (text: string) => {
    // Kept as a function of the parts because it has two uses: on the live field, or on the kept
    // parts when the field is gone.
    const withSpoken = (parts: ComposerPart[]) => appendDictatedText(parts, text)
    // The last words may come when the field has gone.
    if (!field.current) return keepUnsent(sessionId, withSpoken(readUnsent(sessionId)))
    field.current.change(withSpoken)
    // Only an offer: speech can end while the author already types in another field, and the
    // keyboard stays there.
    field.current.offerFocus()
  }

  const send = useAction(async () => {
    const userMessageId = crypto.randomUUID()
    // Has to come before clear(), which reports empty parts to onPartsChange and so replaces the
    // kept ones. Emptying the field before the first await also leaves it free for the next
    // message.
    const parts = beginSending(sessionId, userMessageId)
    field.current?.clear()
    let isSent = false
    try {
      await persistDraft()
      // The model is awaited while the argument is being built, so start is called only once it is
      // known, and references and images are read after that wait.
      await registry.start({
        sessionId,
        userMessageId,
        content: serializeComposerParts(parts),
        language: lang,
        model: await models.whenKnown(),
        references: referencesOf(parts, projectId, t),
        images: handover.readyImages(),
        // Without anything to draw but its text, a message needs no second form.
        composerSegments: parts.some(({ kind }) => kind === 'tag') ? parts : undefined,
      })
      // Set as soon as the run has started, ahead of onSent: whatever fails from here on no longer
      // makes the message unsent.
      isSent = true
      handover.onSent()
    } finally {
      // Runs after a failure, too; the error itself goes on to useAction, which shows it.
      settle(sessionId, isSent)
    }
  }, 'ai.assistant.composer.sendFailed')
  // The field is already empty while a message is being sent, so hasContent alone would let go of
  // the words too early.
  const isUnsent = hasContent || send.isPending
  useEffect(() => (isUnsent ? holdUnsent(sessionId) : undefined), [sessionId, isUnsent])

  const stop = useAction(async () => {
    // One stop button serves both, because the view is told that it is answering during a
    // compaction as well.
    if (compaction.isPending) await compaction.stop()
    else {
      await registry.stop(sessionId)
      // Reached only when the run did stop; a rejected stop leaves the messages as they are.
      endMessages(sessionId)
    }
  }, 'common.actionFailed')
  // Once the answer has ended, nothing is left to stop.
  const { clearError: forgetStop } = stop
  useEffect(forgetStop, [isAnswering, forgetStop])
  // The effect above clears a stop error only after drawing. The condition hides it already in the
  // render in which the answer ends.
  const failure = send.error ?? models.error ?? (isAnswering ? stop.error : undefined)

  const isEmpty = !hasContent && handover.images.length === 0
  // The first reason that applies wins: what the run is doing, then the model, then the files. A
  // message still being sent or looked for counts as an answer under way.
  const refusal =
    refusalOf(isAnswering || send.isPending || isLookedFor, waitsFor) ??
    modelRefusalOf(models) ??
    handover.refusal
  const submit = () => {
    // Keys may be ahead of what is drawn: an Enter right behind the last letter means that letter, too.
    const written = readUnsent(sessionId)
    // Asked at the moment of the press. send.isPending is only as new as the last render, and a
    // second Enter may come before the next one.
    const isBusy = isOnItsWay(sessionId)
    // Images alone make a message: one image and no words is sent when nothing is on its way.
    // While something is, the same Enter passes without a notice.
    if (!hasWords(written) && (isBusy || handover.images.length === 0)) return
    setRefused(isBusy || refusal !== undefined)
    // Whoever answers a proposal here means that it should be another one.
    if (waitsFor === 'approval' && hasWords(written)) {
      // The words leave the field only if they were taken. A waiting approval also sets refusal,
      // so the return below keeps them from going out as a message as well.
      const hasTaken = giveWordsForNo(sessionId, serializeComposerParts(written).trim())
      if (hasTaken) field.current?.clear()
      // Needed again after clear(), whose report to onPartsChange has just set this to false.
      setRefused(true)
    }
    // Inside a project a message that takes a book apart isn't sent; TakenApartElsewhere stands
    // above the field for it instead.
    const isForElsewhere = projectId !== undefined && takesBookApart(written)
    if (isBusy || refusal || compaction.isPending || isForElsewhere) return
    if (!isCompactCommand(serializeComposerParts(written))) void send.run()
    else if (handover.images.length > 0) compaction.refuse()
    else {
      // Compaction doesn't go through send, which would empty the field. With images waiting it is
      // refused above, and the command stays in the field.
      field.current?.clear()
      void compaction.run()
    }
  }

  return (
    <div
      data-assistant-composer-area
      className={cn(
        'shrink-0 px-3 pb-3',
        centered && 'mx-auto w-full max-w-[860px] px-[clamp(24px,10%,80px)] pb-4',
      )}
    >
      {failure && (
        <StatusMessage tone="error" className="pb-2">
          {failure}
        </StatusMessage>
      )}
      {prefill.isPending && (
        <StatusMessage
          className="pb-2"
          action={
            <>
              <Button
                size="sm"
                variant="ghost"
                label={t('ai.assistant.composer.prefillAppend')}
                onClick={prefill.append}
              />
              <Button
                size="sm"
                variant="ghost"
                label={t('ai.assistant.composer.prefillCancel')}
                onClick={prefill.cancel}
              />
            </>
          }
        >
          {t('ai.assistant.composer.prefillPending')}
        </StatusMessage>
      )}
      {isAboutBook && (projectId ? <TakenApartElsewhere sessionId={sessionId} /> : <DeconstructionTips />)}
      {longWords && <WordsNotStored sessionId={sessionId} words={longWords} />}
      <ComposerView
        strip={<HandoverStrip sessionId={sessionId} handover={handover} />}
        field={
          <ComposerField
            ref={field}
            scope={scope}
            initialParts={initialParts}
            label={t('ai.assistant.composer.label')}
            placeholder={t(
              scope.scopeType === 'project'
                ? 'ai.assistant.composer.placeholder'
                : 'ai.assistant.composer.placeholderGlobal',
            )}
            skills={skills}
            commands={commands}
            onPartsChange={onPartsChange}
            onSubmit={submit}
            onPasteFiles={handover.add}
          />
        }
        controls={
          <>
            <AddMenu commands={commands} onCommand={lead} onFiles={handover.add} />
            <OlderFilesButton handover={handover} />
            {controls}
            <ComposerModelMenu {...models} projectId={projectId} />
            <VoiceMic
              language={lang}
              field="[data-composer-editor]"
              isDisabled={isAnswering}
              onFinal={takeDictated}
            />
            <TourHelpButton tourId="ai-quality" label={t('ai.assistant.qualityHelp.entry')} />
          </>
        }
        gauge={<SessionContextUsage sessionId={sessionId} model={models.model} />}
        notice={
          wasRefused && refusal
            ? t(refusal)
            : (compaction.notice ?? (models.isGone && t('ai.assistant.composer.modelGone')))
        }
        isAnswering={isAnswering || compaction.isPending}
        isEmpty={isEmpty}
        isDraggedOver={handover.isDraggedOver}
        {...handover.dropTarget}
        onSubmit={submit}
        onStop={() => void stop.run()}
      />
      {handover.book && (
        <ImportBookDialog
          given={handover.book}
          onClose={handover.closeBook}
          onImported={(source) => {
            handover.closeBook()
            // Works on what the field holds now, so nothing written since the dialog opened is
            // lost.
            field.current?.change((parts) => withBook(parts, source))
            field.current?.focus()
          }}
        />
      )}
    </div>
  )
}

/** Why Enter sends nothing now. */
function refusalOf(isAnswering: boolean, waitsFor: InteractionKind | null): MessageKey | undefined {
  // Comes before isAnswering, since a run can be loading and waiting at once: with true and "ask",
  // the author reads that a question waits, not that the answer is still being written.
  if (waitsFor === 'approval') return 'ai.assistant.composer.wordsForNo'
  if (waitsFor === 'ask') return 'ai.assistant.composer.waitsForAnswer'
  return isAnswering ? 'ai.assistant.composer.stillAnswering' : undefined
}

/**
 * A gone model shows its notice even before Enter; here it also keeps the message from being sent.
 * Undefined passes the decision on to the files.
 */
function modelRefusalOf({ isMissing, isGone }: ReturnType<typeof useModelChoice>): MessageKey | undefined {
  if (isMissing) return 'ai.assistant.composer.modelMissing'
  return isGone ? 'ai.assistant.composer.modelGone' : undefined
}

/**
 * Who opens a conversation writes in it, unless they write elsewhere by now: in the chapter that opens beside it. All of it
 * happens together with what is drawn, or the next letter would find no field.
 */
function useKeyboard(field: RefObject<ComposerFieldHandle | null>): void {
  // Serves only to run the second effect again; the request itself is taken from the store there.
  const isRequested = useAiAssistantStore((store) => store.isComposerFocusRequested)
  useLayoutEffect(() => {
    field.current?.offerFocus()
    // The cleanup of a layout effect runs while the old field is still in the document and can
    // still have the focus. That of a plain effect would come after its removal.
    return () => {
      // Whoever writes here when the conversation changes its place goes on in the field that it has there.
      if (isWritingMessage()) useAiAssistantStore.getState().requestComposerFocus()
    }
  }, [field])
  useLayoutEffect(() => {
    // Unlike the offer above, focus() takes the keyboard from another field, too, so it needs a
    // request.
    if (useAiAssistantStore.getState().takeComposerFocusRequest()) field.current?.focus()
  }, [isRequested, field])
}
