/*
 * Shows what one tool call of a given run has made, found among the turns that the session's
 * snapshot holds. The call is handed to ArtifactContent in the shape of a read, so that a missing
 * one gets the usual notice. RunContext tells the cards inside which session and run they belong
 * to.
 */
import { useMemo } from 'react'
import type { ToolItem } from '../../../../../shared/assistant/turn/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../../artifact-kinds.ts'
import { RunContext } from '../../../cards/decisions/index.ts'
import { EarlierChanges } from '../../../cards/earlier/index.ts'
import { useAgentRunSelector } from '../../../runs/index.ts'
import { ArtifactContent, ArtifactPage } from '../artifact-page.tsx'

/** A call of an earlier version. What it made stands in the conversation alone. */
export interface EarlierChangeRef extends ArtifactTabRef {
  runId: string
}

/** What such a call has made, with all that it says of it. */
export function ChangeArtifact({
  artifact: { id, runId },
  sessionId,
  onClose,
}: ArtifactViewerProps<EarlierChangeRef>) {
  const { t } = useTranslation()
  // Memoised so that the context value stays the same object between renders and its consumers
  // aren't drawn again for nothing.
  const run = useMemo(() => ({ sessionId, runId }), [sessionId, runId])
  // There are three outcomes: the call itself, null when the turns are ready and it isn't among
  // them, and undefined as long as they aren't ready.
  const call = useAgentRunSelector(sessionId, ({ turns, reading }) => {
    const known = turns
      .get(runId)
      ?.items.find((item): item is ToolItem => item.kind === 'tool' && item.id === id)
    return known ?? (reading === 'ready' ? null : undefined)
  })
  // Decides how a missing call is explained: it may stand in older turns, or be gone.
  const hasOlder = useAgentRunSelector(sessionId, (snapshot) => snapshot.hasOlder)
  return (
    <ArtifactPage label={t('ai.assistant.earlier.made')} onClose={onClose}>
      <ArtifactContent
        read={{ value: call, error: undefined, refresh: async () => {} }}
        goneKey={hasOlder ? 'ai.assistant.earlier.above' : 'ai.assistant.artifact.gone'}
      >
        {(item) => (
          <RunContext value={run}>
            <div className="mt-4 flex flex-col gap-3">
              <EarlierChanges item={item} />
            </div>
          </RunContext>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}
