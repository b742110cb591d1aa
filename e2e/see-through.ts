import { setTimeout as pause } from 'node:timers/promises'
import { projectAssistantJournal } from '../shared/assistant/turn/index.ts'
import type { Program } from './program.ts'

/**
 * Approves what waits, and continues what a crash has interrupted, until an answer ends. `kill` comes after the first
 * approvals; whichever program runs then goes on.
 */
export async function seeThrough(
  running: () => Program,
  sessionId: string,
  kill?: () => Promise<void>,
): Promise<void> {
  for (;;) {
    const runs = await running().ask((api) => api.listAiAssistantRunSummaries())
    const run = runs.find((one) => one.sessionId === sessionId)
    if (run?.status === 'completed') return
    if (run?.status === 'error' || run?.status === 'cancelled')
      throw new Error(`The answer has ended with ${run.errorCode ?? run.status}`)
    if (run?.status === 'interrupted')
      await running().ask((api, input) => api.continueAiAssistantRun(input), {
        sessionId,
        sourceRunId: run.runId,
      })
    if (run?.status === 'waiting_user') {
      const { runId } = run
      const journal = await running().ask((api, input) => api.joinAiAssistantRun(input), { sessionId, runId })
      for (const item of projectAssistantJournal(runId, journal).items) {
        if (item.kind !== 'tool' || item.interaction?.status !== 'pending') continue
        const { interactionId } = item.interaction
        await running().ask((api, input) => api.respondToAiAssistantApproval(input), {
          sessionId,
          runId,
          interactionId,
          approved: true,
        })
      }
      await kill?.()
      kill = undefined
    }
    await pause(20)
  }
}
