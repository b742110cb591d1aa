import { cn, useTranslation } from '../../shell/index.ts'
import { useAgentRun } from '../runs/index.ts'
import { transcriptEntries } from './entries.ts'

/** The conversation as it was said. */
export function AiAssistantMessageList({
  sessionId,
  centered,
}: {
  sessionId: string | null
  centered: boolean
}) {
  const { t } = useTranslation()
  const snapshot = useAgentRun(sessionId)
  return (
    <div role="log" aria-label={t('ai.assistant.transcript')} className="min-h-0 grow overflow-y-auto">
      <div
        data-assistant-reading
        className={cn('flex flex-col gap-4 px-4 pt-2 pb-4', centered && 'mx-auto max-w-[860px]')}
      >
        {transcriptEntries(snapshot).map((entry) =>
          entry.kind === 'user' ? (
            <p key={entry.key} className="self-end whitespace-pre-wrap">
              {entry.message.parts.map((part) => (part.type === 'text' ? part.content : ''))}
            </p>
          ) : (
            <div key={entry.key} className="whitespace-pre-wrap">
              {entry.turn.items.map((item) => item.kind === 'text' && <p key={item.id}>{item.text}</p>)}
            </div>
          ),
        )}
      </div>
    </div>
  )
}
