import { accessToWords } from '../../novel/index.ts'
import { assistantRuntimeCopy, fillCopy } from '../../prompts/index.ts'
import { type LocalDatabase, type NarrativeLanguage, registerAccountCache } from '../../runtime/index.ts'
import { resolveFrontierChapter } from '../../story/index.ts'
import { findLatestPlan } from '../../templates/index.ts'
import type { HandleScope } from '../calls/index.ts'
import { type AssistantRun, novelOfSession } from '../record/index.ts'
import { buildCurrentTimeContext } from './current-time.ts'
import { buildAssistantProjectWorkState } from './novel-state.ts'
import { buildPitchIndex } from './pitch-index.ts'

interface Told {
  runId: string
  latestChapter: string | null
  text: string
}

/** By conversation: the run goes on with the same bytes, also after its author has decided something. */
const told = new Map<string, Told>()
registerAccountCache(() => told.clear())

/** For whoever has summed up what the run itself has done: only the next state tells of it. */
export const forgetRunState = (sessionId: string): boolean => told.delete(sessionId)

/**
 * What a run is told behind its author's words: the hour, and what moves on while a novel is written or an idea takes
 * shape. Its requests all hold it in that place, for many models take what follows a result for a new question. It is
 * told anew only behind a summary, and when another chapter has been begun, since what holds from there on must be known
 * then: the provider's cache is lost behind each change.
 */
export async function buildRunState(
  database: LocalDatabase,
  { id: runId, role, sessionId, startedAt }: AssistantRun,
  scope: HandleScope,
  language: NarrativeLanguage,
): Promise<string> {
  const projectId = database.read((db) => novelOfSession(db, scope))
  const words = accessToWords(() => database)
  const latestChapter =
    projectId && (await words.read((db) => resolveFrontierChapter(db, projectId)?.id ?? null))
  const known = told.get(sessionId)
  if (known?.runId === runId && known.latestChapter === latestChapter) return known.text
  const state =
    role === 'web_helper'
      ? null
      : projectId
        ? await words.write((db) => buildAssistantProjectWorkState(db, scope, projectId, language))
        : database.read((db) => buildPitchIndex(db, sessionId))
  const time = buildCurrentTimeContext(language, new Date(startedAt))
  const plan = role === 'author' && database.read((db) => findLatestPlan(db, sessionId))
  const planState =
    plan && fillCopy(assistantRuntimeCopy[language].templatePlan[plan.status], { title: plan.title })
  const text = [time, planState, state].filter(Boolean).join('\n')
  told.set(sessionId, { runId, latestChapter, text })
  return text
}
