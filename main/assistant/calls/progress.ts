import { createHash } from 'node:crypto'
import { asObject, parseToolArgsJson } from '../../../shared/assistant/tool-input/index.ts'
import { digestOf } from '../../runtime/index.ts'
import type { LocalDatabase, NarrativeLanguage } from '../../runtime/index.ts'
import { listSettledCallIds, readSettledCall, type SettledCall, type ToolInstance } from '../record/index.ts'
import { resolveRunBudgetLineage, sleptMs } from './budget.ts'
import { type Refusal, refusal } from './refusals.ts'

/** How often a call may fail in the same way, or bring what it brought before. */
const WARN_AFTER = 2
const BLOCK_AFTER = 3
/** Answers in a row whose calls have brought nothing new: a model can't learn from one before it has seen the results. */
const MAX_IDLE_ANSWERS = 12
const MAX_WARNINGS = 8
/** Helpers take their time: so often, and for so long, the same ones may be waited for. */
const MAX_LOOKS = 30
const MAX_WAITING_MS = 2 * 60 * 60_000

const BLOCKED: Record<NarrativeLanguage, Refusal> = {
  'zh-CN': refusal(
    'tool_progress_blocked',
    '这个目标已反复失败、没有新增信息或超过等待期限，本次调用未执行。请换用其他来源、参数或方法。',
  ),
  'en-US': refusal(
    'tool_progress_blocked',
    "This has failed again and again, brought nothing new, or was waited for too long, and the call didn't run. Try another source, other arguments or another way.",
  ),
}

/**
 * Notices when a model goes in circles. What each call has brought is read from the calls themselves, so the guard knows
 * as much after a restart, and agents that take up the same task share it.
 */
export interface ProgressGuard {
  /** Why a call that would only repeat itself must not run. Nobody asks this of a call that its author has approved. */
  refusalOf(call: ToolInstance): Refusal | null
  /** What the model should hear of calls that are about to be refused. */
  warnings(): string | null
  isStuck(): boolean
  /** The model can't read any longer what these calls have brought, so bringing it again is no circle. */
  forget(callIds: Iterable<string>): void
}

interface Outcome {
  answer: string
  toolName: string
  target: string
  /** How it failed. */
  failure?: string
  /** What it has brought; a write brings something each time. */
  evidence?: string
  /** When it was made, if it has found helpers still at work. */
  waitedAt?: number
}

export function createProgressGuard(
  database: LocalDatabase,
  { runId, language }: { runId: string; language: NarrativeLanguage },
): ProgressGuard {
  const outcomes = new Map<string, Outcome>()
  const forgotten = new Set<string>()

  const standing = (): Standing =>
    database.read((connection) => {
      const { delegationRunIds } = resolveRunBudgetLineage(connection, runId)
      const ids = listSettledCallIds(connection, delegationRunIds).filter((id) => !forgotten.has(id))
      for (const id of ids)
        if (!outcomes.has(id)) outcomes.set(id, outcomeOf(readSettledCall(connection, id)))
      return standingAfter(ids.map((id) => outcomes.get(id)!))
    })

  return {
    refusalOf({ toolName, args }) {
      const known = standing().targets.get(targetOf(toolName, args))
      const now = Date.now()
      const isBlocked =
        known && (repeatsOf(known) >= BLOCK_AFTER || hasWaitedEnough(known, now - sleptMs(runId, now)))
      return isBlocked ? BLOCKED[language] : null
    },
    warnings() {
      const lines = [...standing().targets.values()]
        .filter((target) => repeatsOf(target) >= WARN_AFTER)
        .map(
          ({ toolName }) =>
            `${toolName}: repeated failure or unchanged evidence for a previous target; inspect its result and choose a different source or approach.`,
        )
      return lines.slice(-MAX_WARNINGS).join('\n') || null
    },
    isStuck: () => standing().idleAnswers.size >= MAX_IDLE_ANSWERS,
    forget(callIds) {
      for (const id of callIds) forgotten.add(id)
    },
  }
}

interface Target {
  toolName: string
  evidence?: string
  /** By the way in which it failed; calls that brought nothing new count under ''. */
  repeats: Map<string, number>
  looks: number
  waitingSince?: number
}

interface Standing {
  targets: Map<string, Target>
  idleAnswers: ReadonlySet<string>
}

const hasWaitedEnough = ({ looks, waitingSince = Infinity }: Target, now: number): boolean =>
  looks >= MAX_LOOKS || now - waitingSince >= MAX_WAITING_MS

const repeatsOf = ({ repeats }: Target): number => Math.max(0, ...repeats.values())

function standingAfter(outcomes: readonly Outcome[]): Standing {
  const targets = new Map<string, Target>()
  const idleAnswers = new Set<string>()
  for (const { answer, toolName, target: name, failure, evidence, waitedAt } of outcomes) {
    const target = targets.get(name) ?? { toolName, repeats: new Map<string, number>(), looks: 0 }
    targets.set(name, target)
    if (waitedAt !== undefined) {
      target.looks++
      target.waitingSince ??= waitedAt
      idleAnswers.clear()
    } else if (failure === undefined && evidence === undefined) {
      // What was written may make everything else worth another try.
      targets.clear()
      idleAnswers.clear()
    } else if (failure !== undefined || evidence === target.evidence) {
      const way = failure ?? ''
      target.repeats.set(way, (target.repeats.get(way) ?? 0) + 1)
      idleAnswers.add(answer)
    } else {
      target.evidence = evidence
      target.repeats.clear()
      idleAnswers.clear()
    }
  }
  return { targets, idleAnswers }
}

function outcomeOf(call: SettledCall): Outcome {
  const { answer, toolName, args, effectClass, lifecycleStatus, createdAt, result: json } = call
  const target = targetOf(toolName, args)
  const result = asObject(JSON.parse(json))
  if (result?.ok === false) return { answer, toolName, target, failure: String(result.code) }
  if (lifecycleStatus !== 'completed')
    return { answer, toolName, target, failure: shapeOf(String(result?.error)) }
  if (toolName === 'web_fetch' && result?.totalFetched === 0)
    return { answer, toolName, target, failure: 'no page' }
  if (effectClass === 'local_write') return { answer, toolName, target }
  if (toolName === 'wait_for_subagents' && json.includes('"status":"running"'))
    return { answer, toolName, target, waitedAt: createdAt }
  const brought = (toolName === 'web_fetch' && textsOf(result?.pages)) || json
  return { answer, toolName, target, evidence: createHash('sha256').update(brought).digest('hex') }
}

/** A page that says the same has brought nothing new, whichever place of it was asked for. */
function textsOf(pages: unknown): string | undefined {
  const texts = Array.isArray(pages) ? pages.map((page) => asObject(page)?.text) : []
  return texts.some((text) => typeof text === 'string') ? JSON.stringify(texts) : undefined
}

const targetOf = (toolName: string, argsText: string): string => {
  const given = asObject(parseToolArgsJson(argsText).value)
  // How long somebody waits, and what they know already, makes it no other question.
  const args: Record<string, unknown> = {
    ...given,
    timeoutMs: undefined,
    waitMs: undefined,
    afterCursor: undefined,
  }
  if (toolName === 'web_fetch' && Array.isArray(args.urls)) args.urls = args.urls.map(pageOf)
  return digestOf([toolName, args])
}

/** What follows a "#" is a place in the same page. */
const pageOf = (address: unknown): string => String(address).trim().replace(/#.*$/s, '')

/** The same failure reads the same, whichever address or number it names. */
const shapeOf = (message: string): string =>
  message
    .replace(/https?:\/\/\S+/g, '<url>')
    .replace(/[0-9a-f]{16,}/gi, '<id>')
    .replace(/\d+/g, '#')
    .replace(/\s+/g, ' ')
    .slice(0, 256)
