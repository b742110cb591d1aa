import type { ComposerSegment } from '../../../shared/assistant/index.ts'
import type { AssistantImageReference } from '../../../shared/media/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { type Connection, type Env, systemEnv } from '../../runtime/index.ts'
import { noteTemplateTurn } from '../../templates/index.ts'
import { appendAuthoredTurn, type ContentOrigin } from './messages.ts'
import { recordPorts } from './ports.ts'
import { createRun, type NewRun } from './runs/runs.ts'
import type { RunTurnContext } from './runs/turn-context.ts'
import { nameAfterFirstMessage, setSessionModel, touchSession } from './sessions/sessions.ts'

interface SubmittedTurn extends Omit<NewRun, 'turnContextJson' | 'userMessageId'> {
  userMessageId: string
  content: string
  /** What the references of the message say, for the model alone. */
  referenceContext?: string
  origin: ContentOrigin
  images?: readonly AssistantImageReference[]
  composerSegments?: readonly ComposerSegment[]
  turnContext: RunTurnContext
}

/** The run of a message that was sent before. */
export function findSubmittedRun(
  connection: Connection,
  { sessionId, userMessageId, content }: Pick<SubmittedTurn, 'sessionId' | 'userMessageId' | 'content'>,
): string | null {
  const known = connection
    .prepare(
      'SELECT session_id AS sessionId, run_id AS runId, content_text AS content FROM ai_assistant_messages WHERE id = ?',
    )
    .get(userMessageId) as { sessionId: string; runId: string | null; content: string } | undefined
  if (!known) return null
  const { runId, content: stored } = known
  if (runId && known.sessionId === sessionId)
    if (stored === content || stored === wordsToStore(connection, runId, userMessageId, content)) return runId
  throw new AppIpcError('CONFLICT', 'This message id belongs to another message.')
}

const wordsToStore = (connection: Connection, runId: string, id: string, content: string): string =>
  recordPorts.whatMayBeStored(connection, { runId, id, kind: 'message' }, content) ?? ''

/**
 * A message and the run that answers it, in one transaction. The same message sent again, by a page that had no answer,
 * gets the run that exists.
 */
export function submitAuthoredTurn(
  connection: Connection,
  input: SubmittedTurn,
  env: Env = systemEnv,
): { runId: string } {
  const { sessionId, userMessageId, content, turnContext } = input
  const known = findSubmittedRun(connection, input)
  if (known) return { runId: known }
  const run = createRun(connection, { ...input, turnContextJson: JSON.stringify(turnContext) }, env)
  const { turnSequence, id: runId } = run
  const { images, composerSegments, referenceContext, origin } = input
  const words = wordsToStore(connection, runId, userMessageId, content)
  appendAuthoredTurn(
    connection,
    {
      messageId: userMessageId,
      sessionId,
      runId,
      turnSequence,
      content: words,
      referenceContext,
      images,
      // They hold the same words once more.
      segments: words === content ? composerSegments : undefined,
      origin,
    },
    env,
  )
  noteTemplateTurn(connection, { sessionId, runId, content: words }, env)
  touchSession(connection, sessionId, env.now())
  setSessionModel(connection, sessionId, input)
  // Words that are not kept can't name it either.
  const name = words === content ? words : (turnContext.commandInvocation?.displayName ?? '')
  nameAfterFirstMessage(connection, sessionId, name)
  return { runId }
}
