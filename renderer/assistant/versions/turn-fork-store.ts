import { create } from 'zustand'
import type { ModelChoice } from '../../../shared/assistant/index.ts'
import type {
  ForkAddress,
  ForkRefusal,
  TurnForkAnchor,
  TurnForkStreamEvent,
} from '../../../shared/rewriting/index.ts'
import {
  type CandidateBatch,
  describeModelFailure,
  GenerationCandidateBatchController,
  quillVane,
  translate,
} from '../../shell/index.ts'
import { errorCodeOf } from '../cards/decisions/error-code.ts'
import { useDockStore } from '../dock/tabs/dock-store.ts'
import { refreshConversation } from '../refresh-conversation.ts'

/** The version that stands in the chapter, or was to, is one of them, and finds its place among the others. */
export const ORIGINAL_CANDIDATE_ID = 'original'

export interface ForkBatch extends CandidateBatch {
  address: ForkAddress
}

/** What became of the versions of one chapter, beside their texts. */
export interface ForkState {
  anchor?: TurnForkAnchor
  refusal?: ForkRefusal
  isLanding?: boolean
  /** The version that was taken; from then on the others can only be read. */
  landedId?: string
}

/** By the call that has written the chapter, for as long as the page is there. */
const forks = new Map<string, GenerationCandidateBatchController<ForkBatch>>()
const subscriptions = new Map<string, () => void>()
const useForkStates = create<Readonly<Record<string, ForkState | undefined>>>()(() => ({}))

const changeState = (key: string, state: ForkState) =>
  useForkStates.setState((all) => ({ [key]: { ...all[key], ...state } }))

export const useForkState = (key: string): ForkState | undefined => useForkStates((all) => all[key])

export const forkAnchorKey = ({ toolInstanceId }: ForkAddress): string => toolInstanceId

export function forkOf(key: string): GenerationCandidateBatchController<ForkBatch> {
  let fork = forks.get(key)
  if (!fork) {
    fork = new GenerationCandidateBatchController<ForkBatch>({
      // The one in the chapter has none.
      cancelStream: (sessionId) => void quillVane.cancelSelectionRewrite({ sessionId }).catch(() => {}),
    })
    forks.set(key, fork)
  }
  return fork
}

interface Wish {
  /** With the one that stands in the chapter. */
  totalCandidateCount: number
  models: readonly ModelChoice[]
}

/** Has other versions of a chapter written. Their author sees at once that they are on their way. */
export async function openFork(address: ForkAddress, { totalCandidateCount, models }: Wish): Promise<void> {
  const key = forkAnchorKey(address)
  endFork(key)
  const fork = forkOf(key)
  const batchId = crypto.randomUUID()
  const empty = { candidates: [], activeIndex: 0, multiModel: false, revealed: false } as const
  fork.beginBatch({ ...empty, modelSource: 'none', batchId, address })
  useForkStates.setState({ [key]: {} })
  const hear = (event: TurnForkStreamEvent) => void ingestFork(fork, event)
  // Some of it comes before the answer does.
  let early: TurnForkStreamEvent[] | undefined = []
  try {
    const started = await quillVane.turnForkStart(
      { ...address, batchId, totalCandidateCount, ...(models.length > 0 && { models: [...models] }) },
      (event) => (early ? early.push(event) : hear(event)),
    )
    if (fork.getState()?.batchId !== batchId) {
      started.unsubscribe()
      void quillVane.turnForkCancel({ batchId }).catch(() => {})
      return
    }
    if (!started.ok) return changeState(key, { refusal: started.refusal })
    subscriptions.set(key, started.unsubscribe)
    changeState(key, { anchor: started.anchor })
    const original = { sessionId: ORIGINAL_CANDIDATE_ID }
    fork.launch(batchId, { multiModel: models.length > 0, candidates: [original, ...started.candidates] })
    fork.ingest(batchId, { ...original, type: 'context', model: started.anchor.model })
    fork.ingest(batchId, { ...original, type: 'done', finalText: started.originalContent })
    const before = early
    early = undefined
    before.forEach(hear)
  } catch {
    // Others may be on their way by now.
    if (fork.getState()?.batchId === batchId) changeState(key, { refusal: 'write_failed' })
  }
}

async function ingestFork(
  fork: GenerationCandidateBatchController<ForkBatch>,
  event: TurnForkStreamEvent,
): Promise<void> {
  const { batchId, sessionId } = event
  if (event.type === 'error') {
    const message = (await describeModelFailure(event.failure)) ?? translate('editor.rewrite.failed')
    fork.ingest(batchId, { type: 'error', sessionId, message })
  } else if (event.type === 'done' && !event.content)
    fork.ingest(batchId, { type: 'error', sessionId, message: translate('ai.assistant.fork.noWrite') })
  else if (event.type === 'done') fork.ingest(batchId, { type: 'done', sessionId, finalText: event.content })
  else fork.ingest(batchId, event)
}

/** Takes the version that is shown; from then on it is known who wrote which. */
export async function selectFork(key: string): Promise<void> {
  const fork = forkOf(key)
  // Its author may look at another one, close them all, or ask for others before it is written.
  const { batchId, address, candidates = [], activeIndex = 0 } = fork.getState() ?? {}
  const taken = candidates[activeIndex]?.sessionId
  const { projectId, kind } = useForkStates.getState()[key]?.anchor ?? {}
  changeState(key, { isLanding: true, refusal: undefined })
  let refusal: ForkState['refusal']
  const hasLanded = await fork.acceptActive({
    async land({ sessionId: candidateId }, { address, batchId }) {
      const landed = await (
        candidateId === ORIGINAL_CANDIDATE_ID
          ? takeOriginal(address, kind)
          : quillVane.turnForkSelect({ ...address, batchId, candidateId })
      ).catch(() => ({ ok: false, refusal: 'write_failed' }) as const)
      if (!landed.ok) refusal = landed.refusal
      return landed.ok
    },
    recordModelPick: ({ providerId, modelId }) =>
      // A pick is a convenience for the next time.
      void quillVane
        .recordModelPick({ scope: 'project', projectId, surface: 'version', providerId, modelId })
        .catch(() => {}),
  })
  if (fork.getState()?.batchId === batchId) {
    changeState(key, { isLanding: false, refusal, landedId: hasLanded ? taken : undefined })
    if (hasLanded) release(key)
  }
  if (hasLanded && address) void refreshConversation(address.sessionId)
}

/** It stays in its chapter, or is written there as it was proposed, unless somebody has changed the chapter since. */
async function takeOriginal(address: ForkAddress, kind: TurnForkAnchor['kind'] | undefined) {
  const now = await quillVane.turnForkPreflight(address)
  if (!now.ok && now.refusal === 'baseline_drifted') return now
  return kind === 'pending_write' ? approveOriginal(address) : ({ ok: true } as const)
}

async function approveOriginal({ sessionId, runId, toolInstanceId: interactionId }: ForkAddress) {
  const decision = { sessionId, runId, interactionId, approved: true }
  const isTaken = await quillVane.respondToAiAssistantApproval(decision).then(
    ({ outcome }) => outcome !== 'run_terminal',
    (error: unknown) => {
      // On its card, or in another window, it was refused.
      if (errorCodeOf(error) === 'CONFLICT') return false
      throw error
    },
  )
  return isTaken ? ({ ok: true } as const) : ({ ok: false, refusal: 'anchor_already_settled' } as const)
}

/** The main process forgets the versions; the page shows them on. */
function release(key: string): void {
  subscriptions.get(key)?.()
  subscriptions.delete(key)
  const batchId = forks.get(key)?.getState()?.batchId
  if (batchId !== undefined) void quillVane.turnForkCancel({ batchId }).catch(() => {})
}

function endFork(key: string): void {
  release(key)
  forks.get(key)?.discard()
  useForkStates.setState({ [key]: undefined })
}

export const FORK_KIND = 'versions'

useDockStore.subscribe(({ dockTabsBySession }, { dockTabsBySession: before }) => {
  if (dockTabsBySession === before || forks.size === 0) return
  const open = new Set(Object.values(dockTabsBySession).flatMap(({ tabs }) => tabs.map(({ id }) => id)))
  for (const [key, fork] of forks) if (fork.getState() && !open.has(`${FORK_KIND}:${key}`)) endFork(key)
})
