import { EXECUTION_DRAIN_TIMEOUT_MS } from '../../runtime/index.ts'

interface Execution {
  runId: string
  sessionId: string
  /** Settles with the tool's body, which may be long after its call was given up. */
  completion: Promise<unknown>
}

const executions = new Set<Execution>()

/** Whoever ends a run, deletes a conversation or quits can wait for the tools that are still at work. */
export const executionSupervisor = {
  registerExecution(execution: Execution): void {
    executions.add(execution)
    const forget = () => executions.delete(execution)
    execution.completion.then(forget, forget)
  },

  countInFlight: (runId?: string): number => matching((known) => !runId || known.runId === runId).length,

  // All answer whether nothing is at work any more.
  drainRun: (runId: string, timeoutMs?: number) => drain((known) => known.runId === runId, timeoutMs),
  drainSessions: (sessionIds: readonly string[], timeoutMs?: number) =>
    drain((known) => sessionIds.includes(known.sessionId), timeoutMs),
  drainAll: (timeoutMs?: number) => drain(() => true, timeoutMs),
}

const matching = (isMeant: (execution: Execution) => boolean) => [...executions].filter(isMeant)

async function drain(
  isMeant: (execution: Execution) => boolean,
  timeoutMs = EXECUTION_DRAIN_TIMEOUT_MS,
): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined
  const deadline = new Promise<'late'>((resolve) => {
    timer = setTimeout(() => resolve('late'), Math.max(0, timeoutMs))
  })
  try {
    // Selected anew each time: a tool that ends may have started another one.
    for (let open = matching(isMeant); open.length; open = matching(isMeant)) {
      const settled = Promise.allSettled(open.map(({ completion }) => completion))
      if ((await Promise.race([settled, deadline])) === 'late') return false
    }
    return true
  } finally {
    clearTimeout(timer)
  }
}
