import { normalizeAskQuestions } from '../../../shared/assistant/ask.ts'
import { parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import type { LocalDatabase } from '../../runtime/index.ts'
import {
  type ApprovalVerdict,
  type AssistantTool,
  documentFailure,
  invalidInput,
  type ProgressGuard,
  type Refusal,
} from '../calls/index.ts'
import {
  listOpenToolInstances,
  mayPropose,
  mergeServerFields,
  NOT_STORABLE,
  type PendingDecision,
  requestDecisions,
  settleUnstarted,
  type ToolInstance,
  writeRunEvents,
} from '../record/index.ts'

/** What stands between a call and its tool. Nothing: it may run. */
interface Judgement {
  call: ToolInstance
  refusal?: Refusal
  verdict?: ApprovalVerdict
  pending?: PendingDecision
}

/**
 * Judges every open call of a run before the first one runs, and stores what came of it in one go: a call that can't be
 * done is answered, what the author has to decide is asked. Answers the calls that may run, or null when the run waits.
 * A call that was judged before keeps its verdict, whatever has changed since.
 */
export async function judgeOpenCalls(
  database: LocalDatabase,
  runId: string,
  toolNamed: ReadonlyMap<string, AssistantTool>,
  progress: ProgressGuard,
): Promise<ToolInstance[] | null> {
  const judged: Judgement[] = []
  for (const call of database.read((db) => listOpenToolInstances(db, runId))) {
    const found = await judge(call, toolNamed.get(call.toolName), progress)
    const proposal = found.pending?.kind === 'ask' ? found.pending.questions : found.verdict?.target
    const isStorable = !proposal || database.read((db) => mayPropose(db, call, proposal))
    judged.push({ call, ...(isStorable ? found : { refusal: NOT_STORABLE }) })
  }
  const pending = judged.flatMap((judgement) => judgement.pending ?? [])
  if (judged.some(({ refusal, verdict }) => refusal ?? verdict) || pending.length)
    await writeRunEvents(database, (connection, append) => {
      for (const { call, refusal, verdict } of judged) {
        if (refusal) settleUnstarted(connection, append, call.id, refusal)
        if (verdict) mergeServerFields(connection, call.id, { approval: verdict })
      }
      if (pending.length) requestDecisions(connection, append, runId, pending)
    })
  return pending.length ? null : judged.flatMap(({ call, refusal }) => (refusal ? [] : call))
}

async function judge(
  call: ToolInstance,
  tool: AssistantTool | undefined,
  progress: ProgressGuard,
): Promise<Omit<Judgement, 'call'>> {
  const checked = tool?.check(parseToolArgsJson(call.args).value)
  if (!tool || !checked) return {}
  if (call.server.approval) return {}
  const repeated = progress.refusalOf(call)
  if (repeated) return { refusal: repeated }
  if (!checked.ok) return { refusal: invalidInput(checked.issues) }
  if (call.toolName === 'ask')
    return { pending: { call, kind: 'ask', questions: normalizeAskQuestions(checked.input) } }
  try {
    const verdict = await tool.approvalOf(call)
    if (!verdict) return {}
    const target = verdict.target && { ...verdict.target }
    return { verdict, ...(verdict.needed && { pending: { call, kind: 'approval', target } }) }
  } catch (error) {
    const refusal = documentFailure(error)
    if (!refusal) throw error
    return { refusal }
  }
}
