import { memo } from 'react'
import { type AssistantMessage, COMPOSER_SEGMENTS_PART_TYPE } from '../../../../shared/assistant/index.ts'
import { cn } from '../../../shell/index.ts'
import { MessageParts, readSegments, useReferenceCard } from '../../message/index.ts'
import { authoredTurnTargetId, messageText } from '../navigator/authored-turns.ts'
import { MessageActions } from './message-actions.tsx'

/** What the author has said, as typed. */
export const UserMessage = memo(function UserMessage({ message }: { message: AssistantMessage }) {
  const text = messageText(message)
  const stored = message.parts.find((part) => part.type === COMPOSER_SEGMENTS_PART_TYPE)
  const parts = readSegments(stored?.segments) ?? [{ kind: 'text', text }]
  const { handlers, card } = useReferenceCard()
  return (
    <div
      id={authoredTurnTargetId(message.id)}
      data-assistant-authored-turn="true"
      className="group/message flex scroll-mt-2 flex-col"
    >
      <p
        {...handlers}
        className={cn(
          'max-w-[88%] self-end rounded-(--radius-container) bg-(--color-neutral) px-3 py-2 leading-[22px]',
          'wrap-anywhere whitespace-pre-wrap select-text',
        )}
      >
        <MessageParts parts={parts} command={message.commandInvocation?.slug} />
      </p>
      {card}
      <MessageActions text={text} createdAt={message.createdAt} isUser />
    </div>
  )
})
