import { MAX_PLOTLINE_PROMISE_CHARS } from '../../../shared/story/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { retractLedgerRow } from '../facts/index.ts'
import { boundedText, distinctIds } from '../given-text.ts'
import { reviseRow, saveRow } from '../synced-row.ts'

/** Something that a chapter makes the reader expect, until an effect of a later one pays it off. */
export interface PlotlinePromise {
  id: string
  projectId: string
  plotlineId: string
  openedEffectId: string
  description: string
  dueChapterOrder: number | null
  paidOffEffectId: string | null
  createdAt: number
  updatedAt: number
}

export const PROMISE_COLUMNS = `
  promises.id, promises.project_id AS projectId, promises.plotline_id AS plotlineId,
  promises.opened_effect_id AS openedEffectId, promises.description,
  promises.due_chapter_order_index AS dueChapterOrder, promises.paid_off_effect_id AS paidOffEffectId,
  promises.created_at AS createdAt, promises.updated_at AS updatedAt`

const PROMISES = `
  SELECT ${PROMISE_COLUMNS} FROM visible_plotline_promises promises
  WHERE promises.deleted_at IS NULL AND promises.project_id = ?`

export function readPlotlinePromise(
  connection: Connection,
  projectId: string,
  promiseId: string,
): PlotlinePromise | null {
  const row = statement(connection, `${PROMISES} AND promises.id = ?`).get(projectId.trim(), promiseId.trim())
  return (row as PlotlinePromise | undefined) ?? null
}

const listByEffect = (
  connection: Connection,
  column: 'opened_effect_id' | 'paid_off_effect_id',
  projectId: string,
  effectId: string,
): PlotlinePromise[] =>
  statement(
    connection,
    `${PROMISES} AND promises.${column} = ? ORDER BY promises.created_at, promises.id`,
  ).all(projectId, effectId) as PlotlinePromise[]

export const listPromisesOpenedBy = (
  connection: Connection,
  projectId: string,
  effectId: string,
): PlotlinePromise[] => listByEffect(connection, 'opened_effect_id', projectId, effectId)

export const listPromisesPaidBy = (
  connection: Connection,
  projectId: string,
  effectId: string,
): PlotlinePromise[] => listByEffect(connection, 'paid_off_effect_id', projectId, effectId)

/** Whoever calls this has checked that the effect belongs to the plotline. */
export function openPlotlinePromise(
  connection: Connection,
  givenProjectId: string,
  input: { plotlineId: string; openedEffectId: string; description: string; dueChapterOrder?: number | null },
  env: Env = systemEnv,
): PlotlinePromise {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const id = env.uuid()
  const identity = {
    project_id: projectId,
    plotline_id: requireText(input.plotlineId, 'Plotline id is required.'),
    opened_effect_id: requireText(input.openedEffectId, 'Effect id is required.'),
  }
  const values = {
    description: boundedText(input.description, MAX_PLOTLINE_PROMISE_CHARS, '承诺描述'),
    due_chapter_order_index: toChapterOrder(input.dueChapterOrder),
  }
  saveRow(connection, 'plotline_promises', id, { identity, values }, env)
  return readPlotlinePromise(connection, projectId, id)!
}

/** An absent field keeps what is stored; without a due chapter the promise is never late by itself. */
export function revisePlotlinePromise(
  connection: Connection,
  projectId: string,
  promiseId: string,
  patch: { description?: string; dueChapterOrder?: number | null },
  env: Env = systemEnv,
): PlotlinePromise {
  const stored = readPlotlinePromise(connection, projectId, promiseId)
  if (!stored) throw new Error(`Plotline promise does not exist: ${promiseId.trim()}`)
  const { description = stored.description, dueChapterOrder = stored.dueChapterOrder } = patch
  reviseRow(
    connection,
    'plotline_promises',
    stored.id,
    {
      description: boundedText(description, MAX_PLOTLINE_PROMISE_CHARS, '承诺描述'),
      due_chapter_order_index: toChapterOrder(dueChapterOrder),
    },
    env,
  )
  return readPlotlinePromise(connection, projectId, stored.id)!
}

/**
 * The date of a promise counts chapters as they stood when it was set. Once chapters were put before them, it can lie before
 * the promise itself, and says nothing any more.
 */
export const dueSince = (plantedChapterOrder: number, dueChapterOrder: number | null): number | null =>
  dueChapterOrder !== null && dueChapterOrder < plantedChapterOrder ? null : dueChapterOrder

/** Chapters count from 1; anything else is no chapter, and so no date. */
function toChapterOrder(given: number | null | undefined): number | null {
  const order = Math.trunc(given ?? 0)
  return order >= 1 && Number.isSafeInteger(order) ? order : null
}

export function retractPlotlinePromise(
  connection: Connection,
  projectId: string,
  promiseId: string,
  env: Env = systemEnv,
): void {
  const message = 'Plotline promise does not exist'
  retractLedgerRow(connection, 'plotline_promises', { projectId, id: promiseId, message }, env)
}

/** Makes the effect the one that pays off exactly these promises; those that are gone are left out. */
export function setEffectPayoffs(
  connection: Connection,
  givenProjectId: string,
  givenEffectId: string,
  promiseIds: readonly string[],
  env: Env = systemEnv,
): void {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const effectId = requireText(givenEffectId, 'Effect id is required.')
  const wanted = distinctIds(promiseIds)
  releasePayoffsBy(connection, projectId, effectId, wanted, env)
  for (const id of wanted) {
    const promise = readPlotlinePromise(connection, projectId, id)
    if (!promise || promise.paidOffEffectId === effectId) continue
    reviseRow(connection, 'plotline_promises', id, { paid_off_effect_id: effectId }, env)
  }
}

/** Leaves the other promises that the effect paid off owed again. */
export function releasePayoffsBy(
  connection: Connection,
  projectId: string,
  effectId: string,
  keep: readonly string[],
  env: Env = systemEnv,
): void {
  for (const { id } of listPromisesPaidBy(connection, projectId, effectId)) {
    if (keep.includes(id)) continue
    reviseRow(connection, 'plotline_promises', id, { paid_off_effect_id: null }, env)
  }
}
