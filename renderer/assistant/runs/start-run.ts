import type { AssistantMessage, AuthoredTurn } from '../../../shared/assistant/index.ts'
import type { AssistantImageReference } from '../../../shared/media/index.ts'
import type { quillVane } from '../../shell/index.ts'
import type { SessionRuntime } from './session-runtime.ts'

export type StartApi = Pick<typeof quillVane, 'createAiAssistantRun' | 'stopAiAssistantRun'>
export interface NewTurn extends Omit<AuthoredTurn, 'userMessageId' | 'imageIds'> {
  /** For whoever wants to find the message again. */
  userMessageId?: string
  images?: readonly AssistantImageReference[]
}

interface Submission {
  isCancelled: boolean
}

/**
 * What a page asks leaves it only with its next task. To draw a long conversation before that would hold the question up;
 * the picture that follows shows it all the same.
 */
async function showBehind(request: Promise<unknown>, show: () => void): Promise<void> {
  request.catch(() => {}) // whoever waits for the answer hears of it
  await new Promise((next) => setTimeout(next))
  show()
}

/** Sends the author's messages, one at a time in each conversation. A stop may come before the run exists. */
export function createAuthoredRunStarter(api: StartApi, runtimeOf: (sessionId: string) => SessionRuntime) {
  const submissions = new Map<string, Submission>()

  async function start({ images = [], ...turn }: NewTurn): Promise<void> {
    const { sessionId, content, composerSegments, replaceMessageId } = turn
    const { userMessageId = crypto.randomUUID() } = turn
    if (submissions.has(sessionId)) throw new Error('A message is already being submitted.')
    const runtime = runtimeOf(sessionId)
    // An answer to a message that is taken back ends with it.
    if (runtime.snapshot.isLoading && !replaceMessageId)
      throw new Error(`Session ${sessionId} already has a non-terminal run; refusing to start a second.`)
    const submission: Submission = { isCancelled: false }
    submissions.set(sessionId, submission)
    const message: AssistantMessage = {
      id: userMessageId,
      role: 'user',
      parts: [
        { type: 'text', content },
        ...(composerSegments?.length
          ? [{ type: 'data-composer-segments' as const, segments: composerSegments }]
          : []),
        ...images.map((assistantImage) => ({
          type: 'image' as const,
          source: { type: 'url' as const, value: assistantImage.url, mimeType: assistantImage.mimeType },
          assistantImage,
        })),
      ],
      createdAt: Date.now(),
    }
    try {
      const created = api.createAiAssistantRun({
        ...turn,
        userMessageId,
        imageIds: images.map(({ id }) => id),
      })
      if (!replaceMessageId) await showBehind(created, () => runtime.addMessage(message))
      const run = await created
      if (replaceMessageId) runtime.replaceFrom(replaceMessageId, message)
      runtime.confirmMessage(userMessageId, run)
      // The message has arrived all the same. An answer that goes on can be stopped again.
      if (submission.isCancelled)
        await api.stopAiAssistantRun({ sessionId, runId: run.runId }).catch(() => {})
    } catch (error) {
      runtime.removeMessage(userMessageId)
      throw error
    } finally {
      submissions.delete(sessionId)
    }
  }

  return {
    start,
    /** Whether there was a message on its way. Its run is stopped as soon as it has a name. */
    cancelPending(sessionId: string): boolean {
      const submission = submissions.get(sessionId)
      if (submission) submission.isCancelled = true
      return submission !== undefined
    },
  }
}
