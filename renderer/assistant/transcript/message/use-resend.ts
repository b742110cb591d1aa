/*
 * Builds the function that starts a new run in the place of an earlier message. The words,
 * references and tags come from the parts that are handed in, but the pictures from the old
 * message.
 */
import type { AssistantMessage } from '../../../../shared/assistant/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { referencesOf, useModelChoice } from '../../composer/index.ts'
import { type ComposerPart, serializeComposerParts } from '../../message/index.ts'
import { useAgentRunRegistry } from '../../runs/index.ts'

/** Sends this in the place of a message, with its pictures. All that followed is taken back. */
export function useResend(sessionId: string, projectId: string | undefined) {
  const { t, lang } = useTranslation()
  const registry = useAgentRunRegistry()
  const models = useModelChoice(sessionId)
  // The model is awaited while the request is put together, so nothing starts before it is known,
  // and a failure there rejects the whole call.
  return async (message: AssistantMessage, parts: readonly ComposerPart[]) =>
    registry.start({
      sessionId,
      replaceMessageId: message.id,
      content: serializeComposerParts(parts),
      language: lang,
      model: await models.whenKnown(),
      references: referencesOf(parts, projectId, t),
      images: message.parts.flatMap((part) => (part.type === 'image' ? part.assistantImage : [])),
      composerSegments: parts.some(({ kind }) => kind === 'tag') ? [...parts] : undefined,
    })
}
