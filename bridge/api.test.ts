/*
 * Exercises the page api end to end against a fake host, so requests, payload checks and streams
 * run as they do in a page. `connect` builds that host: the test's `answer` function plays the
 * main process, `request` records what was sent, and `push` delivers a payload to whoever listens
 * on a channel. Because `answer` may itself call `push`, a test can place events before a request
 * has been answered, which is the order the stream tests depend on.
 */
import { expect, test, vi } from 'vitest'
import type { HostConnection } from '../shared/host-connection.ts'
import { serializeIpcError } from '../shared/requests/index.ts'
import type { ForkStart, RewriteRequest } from '../shared/rewriting/index.ts'
import { createQuillVaneApi } from './api.ts'

function connect(answer: (channel: string, args: unknown[]) => unknown = () => null) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  // Being async, it turns a throw in `answer` into a rejected promise, yet `answer` itself runs at
  // once, while the caller is still waiting.
  const request = vi.fn(async (channel: string, args: unknown[]) => answer(channel, args))
  const host: HostConnection = {
    request,
    listen(channel, listener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => void all.delete(listener)
    },
  }
  const push = (channel: string, payload?: unknown) => {
    // Walks a copy, so a listener that subscribes or unsubscribes while it is being called does
    // not change this round.
    for (const listener of Array.from(listeners.get(channel) ?? [])) listener(payload)
  }
  return { api: createQuillVaneApi(host), request, push }
}

test('every request carries the generation that the page was loaded for', async () => {
  // Only the ready request gets a generation; the connection has to remember the 3 for what
  // follows.
  const { api, request } = connect((channel) =>
    channel === 'authAccountRendererReady' ? { requestId: null, userId: 'lin', generation: 3 } : null,
  )
  await api.accountRendererReady()
  await api.updateProjectStatus('p1', 'paused')
  await api.attachments.list({ sessionId: 's1' })
  await api.listNotifications(undefined)
  // The first call is cut off because it left before any generation was known and carried 0. The
  // rest show both argument forms: `'p1', 'paused'` is gathered into one record, and an undefined
  // input leaves the envelope as the sole argument.
  expect(request.mock.calls.slice(1)).toEqual([
    ['projectUpdateStatus', [{ accountGeneration: 3 }, { id: 'p1', status: 'paused' }]],
    ['sessionAttachmentList', [{ accountGeneration: 3 }, { sessionId: 's1' }]],
    ['notificationList', [{ accountGeneration: 3 }]],
  ])
})

test('a failure is rebuilt from its record, and only a missing sign-in is announced', async () => {
  // Reassigned between the calls below; the `answer` closure reads it anew for each request.
  let record = { code: 'UNAUTHENTICATED', message: 'SIGN_IN_REQUIRED' }
  const { api } = connect(() => {
    // The record sits behind other text, so it must be found inside a longer message.
    throw new Error(`Something failed on the way: ${serializeIpcError(record)}`)
  })
  const asked = vi.fn()
  const stop = api.onSignInRequired(asked)
  await expect(api.getAppPreferences()).rejects.toMatchObject(record)
  record = { code: 'UNAUTHENTICATED', message: 'ACCOUNT_CONTEXT_EXPIRED' }
  // Same code, different message: the call still rejects with its record, but `asked` stays at one
  // call.
  await expect(api.getAppPreferences()).rejects.toMatchObject(record)
  expect(asked).toHaveBeenCalledOnce()
  stop()
  record = { code: 'UNAUTHENTICATED', message: 'SIGN_IN_REQUIRED' }
  // After `stop` the failure itself still reaches the caller; only the announcement is gone.
  await expect(api.getAppPreferences()).rejects.toThrow()
  expect(asked).toHaveBeenCalledOnce()
})

/**
 * The fraction in `pendingPushCount` is deliberate: that field must be finite and not negative,
 * but need not be whole, so 2.5 passes and -1 does not.
 */
const syncStatus = {
  chapterId: 'c1',
  syncFailure: null,
  cloudSyncEnabled: true,
  loggedIn: true,
  lastLocalSaveAt: 5,
  lastSyncedAt: null,
  pendingPushCount: 2.5,
  cloudSyncMode: 'on',
  cloudLifecycle: 'active',
  blockedReason: null,
  retentionExpiresAt: null,
}
const failure = {
  failure: 'network',
  attempt: 1,
  lastAttemptAt: 1,
  lastSuccessAt: null,
  retryAt: null,
  unresolvedCount: 0,
}
/**
 * Three title attempts is the highest number the check lets through; the table below uses 4 as its
 * bad case.
 */
const session = {
  id: 's1',
  scopeType: 'global',
  projectId: null,
  title: '新对话',
  titleProvenance: 'manual',
  titleGenerationAttempts: 3,
  latestSummary: null,
  lastWords: null,
  contextUsagePending: false,
  latestMarkerMessageId: null,
  summaryCoversUntilMessageId: null,
  createdAt: 1,
  updatedAt: 1,
  pinnedAt: null,
  modelProviderId: null,
  modelId: null,
}

// Each row holds a channel, the api member that listens to it, a payload that must pass and one
// that must be dropped. The bad ones differ from a good one in a single spot, such as `undefined`
// where only null or a full record counts, or one unknown key in a list.
test.each([
  ['chapterYjsSyncStatus', 'onChapterYjsSyncStatus', syncStatus, { ...syncStatus, pendingPushCount: -1 }],
  [
    'chapterYjsSyncStatus',
    'onChapterYjsSyncStatus',
    { ...syncStatus, syncFailure: failure },
    { ...syncStatus, syncFailure: undefined },
  ],
  [
    'chapterYjsSyncStatus',
    'onChapterYjsSyncStatus',
    syncStatus,
    { ...syncStatus, syncFailure: { ...failure, attempt: 1.5 } },
  ],
  [
    'aiAssistantSessionUpdated',
    'onAiAssistantSessionUpdated',
    { session },
    { session: { ...session, titleGenerationAttempts: 4 } },
  ],
  [
    'chapterYjsDocEvent',
    'onChapterYjsDocEvent',
    { chapterId: 'c1', updateBytes: new Uint8Array([1]) },
    { chapterId: 'c1', updateBytes: [1] },
  ],
  [
    'pitchBriefUpdated',
    'onPitchBriefUpdated',
    { sessionId: 's', sections: [{ key: 'world', version: 1 }] },
    {
      sessionId: 's',
      sections: [
        { key: 'world', version: 1 },
        { key: 'odd', version: 1 },
      ],
    },
  ],
] as const)(
  '%s reaches the page whole or not at all, without unknown fields',
  (channel, member, good, bad) => {
    const { api, push } = connect()
    const heard = vi.fn()
    const stop = (api[member] as (listener: (payload: unknown) => void) => () => void)(heard)
    push(channel, bad)
    push(channel, { ...good, secret: 'x' })
    // A single call proves two things: the bad payload pushed first was dropped, and `secret` was
    // removed from the good one.
    expect(heard.mock.calls).toEqual([[good]])
    stop()
    // Ending a subscription twice must do no harm.
    stop()
    push(channel, good)
    expect(heard).toHaveBeenCalledOnce()
  },
)

test('a voice state is never dropped', () => {
  const { api, push } = connect()
  const heard = vi.fn()
  api.voice.onState(heard)
  push('voiceState', { phase: 'listening', extra: 1 })
  push('voiceState', { phase: 'dreaming' })
  push('voiceState')
  // Both an unknown phase and a push without payload turn into this state instead of silence.
  const crashed = [{ phase: 'error', reason: 'crashed' }]
  expect(heard.mock.calls).toEqual([[{ phase: 'listening' }], crashed, crashed])
})

test('a stream hears its own events from before its request is answered until its last', async () => {
  // `args[0]` is the envelope with the generation, so the input is found at index 1.
  const { api, push } = connect((channel, args) => {
    const { runId, sessionId } = args[1] as { runId?: string; sessionId?: string }
    if (channel === 'aiAssistantStart') {
      const news = { type: 'news', name: 'project-created', value: 5 }
      push('aiAssistantStream', { type: 'journal', runId: 'another', event: { sequence: 1 } })
      push('aiAssistantStream', { type: 'journal', runId, event: { sequence: 2 } })
      push('aiAssistantStream', { ...news, runId })
    } else {
      push('agentRewriteStream', { type: 'context', sessionId })
      push('agentRewriteStream', { type: 'delta', sessionId: 'another' })
      push('agentRewriteStream', { type: 'done', sessionId })
      // Comes after `done`, which already ended the subscription, so it must not show up in
      // `versions`.
      push('agentRewriteStream', { type: 'delta', sessionId })
    }
    return { started: true }
  })
  const heard: unknown[] = []
  const run = { sessionId: 's1', runId: 'r1' }
  const { unsubscribe } = await api.streamAiAssistantMessage(run, {
    onJournal: ({ sequence }) => heard.push(sequence),
    onNews: (name, value) => heard.push(name, value),
  })
  unsubscribe()
  push('aiAssistantStream', { type: 'journal', runId: 'r1', event: { sequence: 3 } })
  // Sequence 1 belonged to another run and 3 came after `unsubscribe`, which leaves 2 and the two
  // parts of the news.
  expect(heard).toEqual([2, 'project-created', 5])
  const versions: string[] = []
  await api.rewriteSelection({ sessionId: 's2' } as RewriteRequest, ({ type }) => versions.push(type))
  expect(versions).toEqual(['context', 'done'])
})

test('a page hears of its own versions alone, and of none that were refused', async () => {
  const done = { type: 'done', sessionId: 'x', content: '风' }
  const { api, push } = connect((_channel, [, input]) => {
    const { batchId } = input as { batchId: string }
    for (const heard of ['other', batchId]) push('agentTurnForkStream', { ...done, batchId: heard })
    // The second batch is refused, but only after its event has been pushed.
    return { ok: batchId === 'b1' }
  })
  const heard: string[] = []
  for (const batchId of ['b1', 'b2'])
    await api.turnForkStart({ batchId } as ForkStart, (event) => heard.push(event.batchId))
  push('agentTurnForkStream', { ...done, batchId: 'b2' })
  push('agentTurnForkStream', { ...done, batchId: 'b1' })
  // The first two entries came while each request was still open, when a refusal of `b2` could not
  // be known yet. Of the two later pushes only the one for `b1` is heard, since the refusal ended
  // the other subscription.
  expect(heard).toEqual(['b1', 'b2', 'b1'])
})
