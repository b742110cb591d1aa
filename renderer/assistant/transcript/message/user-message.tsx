/*
 * Shows one message of the author's with its pictures, its actions and the card for what it refers
 * to, and swaps the words for an editor while it is being changed. The stored text is read in two
 * ways: as it is, to find the notice and to fill the editor, and in a readable form, to show and
 * copy. Opening the editor hides words and actions but leaves the pictures; closing it hands the
 * focus to the composer.
 */
import { memo, useState } from 'react'
import type { AssistantMessage } from '../../../../shared/assistant/index.ts'
import { RECEIVED_NOTICE } from '../../../../shared/research/index.ts'
import { cn, useTranslation } from '../../../shell/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { answeredWords } from '../../cards/author-words.ts'
import { useOpenArtifact } from '../../dock/index.ts'
import { artifactRefForTaskReference } from '../../links/index.ts'
import {
  AssistantImageGallery,
  extractComposerReferences,
  MessageParts,
  useReferenceCard,
} from '../../message/index.ts'
import { authoredParts, authoredTurnTargetId, messageText } from '../navigator/authored-turns.ts'
import { MessageActions } from './message-actions.tsx'
import { MessageEditor } from './message-editor.tsx'

interface UserMessageProps {
  sessionId: string
  projectId: string | undefined
  message: AssistantMessage
}

/** What the author has said, as typed. */
export const UserMessage = memo(function UserMessage({ sessionId, projectId, message }: UserMessageProps) {
  const { t } = useTranslation()
  const [isEdited, setEdited] = useState(false)
  const requestComposerFocus = useAiAssistantStore((store) => store.requestComposerFocus)
  const stored = messageText(message)
  // With the notice in it the message is shown as plain text and not as parts. The editor gets the
  // stored words with the notice cut out, so that it isn't sent back as if the author had typed
  // it.
  const isForgotten = stored.includes(RECEIVED_NOTICE)
  // Empty for a message of pictures alone, and then no bubble is drawn, though the actions still
  // are.
  const text = answeredWords(t, stored)
  const parts = authoredParts(message)
  // Parts of other types give an empty list, which flatMap drops; the picture's own id serves as
  // the key in the gallery.
  const images = message.parts.flatMap((part) =>
    part.type === 'image'
      ? { key: part.assistantImage.id, name: part.assistantImage.name, image: part.assistantImage }
      : [],
  )
  const openArtifact = useOpenArtifact()
  const command = message.commandInvocation
  const { handlers, card } = useReferenceCard({
    // The result tells the card whether the press has been dealt with: true only when the
    // reference led to an artifact, which is then opened.
    onPress(reference) {
      const artifact = artifactRefForTaskReference(reference)
      if (artifact) openArtifact(artifact)
      return artifact !== undefined
    },
    commands: command ? [{ ...command, name: command.slug }] : [],
  })
  return (
    <div
      id={authoredTurnTargetId(message.id)}
      data-assistant-authored-turn="true"
      className="group/message flex scroll-mt-2 flex-col"
    >
      {images.length > 0 && (
        <div className="mb-2 flex max-w-[88%] justify-end self-end">
          <AssistantImageGallery images={images} />
        </div>
      )}
      {isEdited && (
        <MessageEditor
          sessionId={sessionId}
          projectId={projectId}
          message={message}
          text={stored.replaceAll(RECEIVED_NOTICE, '').trim()}
          references={extractComposerReferences(parts)}
          onClose={() => {
            setEdited(false)
            // The field that had it is gone, and the next key would reach nothing.
            requestComposerFocus()
          }}
        />
      )}
      {text !== '' && !isEdited && (
        <p
          {...handlers}
          className={cn(
            'max-w-[88%] self-end rounded-(--radius-container) bg-(--color-neutral) px-3 py-2 leading-[22px]',
            'wrap-anywhere whitespace-pre-wrap select-text',
          )}
        >
          {isForgotten ? text : <MessageParts parts={parts} command={command?.slug} />}
        </p>
      )}
      {card}
      {!isEdited && (
        <MessageActions
          text={text}
          createdAt={message.createdAt}
          isUser
          // It is stored with its run; before that there is nothing to take back.
          onEdit={message.runId === undefined ? undefined : () => setEdited(true)}
        />
      )}
    </div>
  )
})
