/*
 * Answers the pages' calls to the main process from memory, through the bridge that standIn sets
 * up. A page first fills the conversation with talk, and the pane then fetches it in portions
 * through chatBefore. When the pane follows a run, its callback is kept, and push hands events to
 * it; before that, push does nothing. The conversation, the callback and the event counter are
 * shared by the whole module, so a page shows one conversation at a time.
 */
import * as Y from 'yjs'
import type { AssistantMessage, AssistantRunEvent, HydratedChat } from '../../../../shared/assistant/index.ts'
import { type AssistantTurn, projectAssistantJournal } from '../../../../shared/assistant/turn/index.ts'
import { bodyOf, insertNodes, paragraphOf } from '../../../../shared/document/index.ts'
import { standIn } from '../../stand-in.ts'

const PAGE_TURNS = 20
let conversation: { messages: AssistantMessage[]; turns: AssistantTurn[] } = { messages: [], turns: [] }
let listener: ((event: AssistantRunEvent) => void) | undefined
let sequence = 0

/**
 * The counter runs on across all runs, so a later event always has the higher number, whichever
 * run it belongs to.
 */
export const eventOf = (runId: string, eventType: string, payload: Record<string, unknown>) => ({
  runId,
  sessionId: 's',
  sequence: ++sequence,
  eventType,
  payload,
  createdAt: Date.now(),
})

/** Puts a conversation there in which every question has got this answer. */
export function talk(turns: number, answer: string): void {
  // The run ids tie the two lists together: message 7 and turn 7 both belong to run-7 and stand at
  // the same index.
  const runs = Array.from({ length: turns }, (_, index) => `run-${index}`)
  conversation = {
    messages: runs.map((runId, index) => ({
      id: `message-${index}`,
      role: 'user',
      parts: [{ type: 'text', content: `第 ${index} 问：邮路是哪一年停的？` }],
      runId,
      createdAt: Date.now(),
    })),
    turns: runs.map((runId) =>
      projectAssistantJournal(runId, [
        eventOf(runId, 'text_snapshot', { segmentId: 'a', text: answer, phase: 'final' }),
        eventOf(runId, 'completed', {}),
      ]),
    ),
  }
}

/** Pushes an event of the run that is followed. */
export const push = (event: AssistantRunEvent): void => listener?.(event)

/**
 * Gives the last 20 messages before the one named, or the last 20 of all without an id. Of 200,
 * the first request gets 180 to 199, and a request before message-180 gets 160 to 179. One pair of
 * bounds cuts both lists, which works because they run in parallel.
 */
function chatBefore(id?: string): HydratedChat {
  const end = id
    ? conversation.messages.findIndex((message) => message.id === id)
    : conversation.messages.length
  const start = Math.max(0, end - PAGE_TURNS)
  return {
    messages: conversation.messages.slice(start, end),
    turns: conversation.turns.slice(start, end),
    hasOlder: start > 0,
    activeRun: null,
    latestRunId: conversation.messages.at(-1)?.runId ?? null,
  }
}

const chapter = new Y.Doc()
// 125 paragraphs of 80 characters make a chapter of 10,000. The sentence has 17, so five of them
// are cut from 85 to 80.
insertNodes(
  bodyOf(chapter),
  0,
  Array.from({ length: 125 }, () => paragraphOf('夜色渐深，她推开窗，远处灯火如豆。'.repeat(5).slice(0, 80))),
)

standIn({
  // Encoded from the document at each connection. Staging and committing only acknowledge an
  // update and don't apply it, so a chapter opened again has its first text.
  connectChapterYjs: async () => ({ connectionToken: 'token', stateUpdate: Y.encodeStateAsUpdate(chapter) }),
  stageChapterYjsUpdate: async ({ clientUpdateId }) => ({ clientUpdateId }),
  commitChapterYjsUpdate: async () => ({ bodyRevision: 1, journaledAt: Date.now() }),
  hydrateAiAssistantChat: async ({ before }) => chatBefore(before),
  // The page's streamed events carry this same run id.
  createAiAssistantRun: async () => ({ runId: 'live', commandInvocation: null }),
  joinAiAssistantRun: async () => [],
  listAiAssistantRunSummaries: async () => [],
  listProjects: async () => [],
  listChapters: async () => [],
  listAssets: async () => [],
  attachments: { list: async () => [] },
  // Keeps the callback of the latest subscriber, whatever run it names. Unsubscribing leaves it in
  // place until another one replaces it.
  onAiAssistantRunStream(_runId, { onJournal }) {
    listener = onJournal
    return () => {}
  },
})
