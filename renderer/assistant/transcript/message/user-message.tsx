import { memo } from 'react'
import type { AssistantMessage } from '../../../../shared/assistant/index.ts'
import { cn } from '../../../shell/index.ts'
import { authoredTurnTargetId, messageText } from '../navigator/authored-turns.ts'
import { MessageActions } from './message-actions.tsx'

/** What the author has said, as typed. */
export const UserMessage = memo(function UserMessage({ message }: { message: AssistantMessage }) {
  const text = messageText(message)
  return (
    <div
      id={authoredTurnTargetId(message.id)}
      data-assistant-authored-turn="true"
      className="group/message flex scroll-mt-2 flex-col"
    >
      <p
        className={cn(
          'max-w-[88%] self-end rounded-(--radius-container) bg-(--color-neutral) px-3 py-2 leading-[22px]',
          'wrap-anywhere whitespace-pre-wrap select-text',
        )}
      >
        {text}
      </p>
      <MessageActions text={text} createdAt={message.createdAt} isUser />
    </div>
  )
})
