/*
 * Answers the requests through which the author edits asset states, relations and character
 * knowledge. A zod schema bounds each input, and the handler hands it to a ledger function inside
 * a read or a write, with the writes wrapped in surfacingLedgerRefusals. Asset states go through
 * accessToWords, relations and knowledge straight through the database accessor. The schemas let
 * an omitted chapter and a null one through as different values, and some of the code behind them
 * depends on that difference.
 */
import { z } from 'zod'
import { CLAIM_STANCES, type LedgerRequests, LEDGER_ACTIONS } from '../../../shared/story/index.ts'
import { answer, surfacingLedgerRefusals } from '../../ipc/index.ts'
import { accessToWords } from '../../novel/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import { relationChangeId } from '../facts/index.ts'
import { createKnowledge, deleteKnowledge, listKnowledge, updateKnowledge } from './knowledge.ts'
import {
  recordRelationChange,
  retractRelationRef,
  reviseRelationByRef,
  reviseRelationChange,
} from './relations.ts'
import { applyAuthorAssetStateEdits, readAssetStateProjection } from './state-edits.ts'

/**
 * An empty string passes; judging it is left to the code behind the handlers.
 */
const id = z.string().max(200)
const chapterId = id.nullish()
/** The stores cut or refuse by their own limits; this only keeps out what nobody types. */
const text = z.string().max(10_000)

/**
 * Used with satisfies, this makes a schema that drifts from the shared request type fail to
 * compile, while the schema keeps its own inferred type.
 */
type InputOf<K extends keyof LedgerRequests> = z.ZodType<LedgerRequests[K]['input']>

const stateEditsInput = z.object({
  projectId: id,
  assetId: id,
  entries: z.array(
    z.object({
      facet: text,
      value: text,
      verb: z.enum(['record', 'revise']).optional(),
      sourceChapterId: chapterId,
      deltaRef: id.optional(),
    }),
  ),
}) satisfies InputOf<'assetStateApplyEdits'>

const recordRelationInput = z.object({
  projectId: id,
  action: z.enum(LEDGER_ACTIONS),
  relationRef: id.nullish(),
  sourceAssetId: id.optional(),
  targetAssetId: id.optional(),
  relationType: text.optional(),
  description: text.nullish(),
  sourceChapterId: chapterId,
}) satisfies InputOf<'assetRelationRecordChange'>

const reviseRelationInput = z.object({
  projectId: id,
  relationRef: id,
  sourceChapterId: chapterId,
  relationType: text.optional(),
  description: text.nullish(),
}) satisfies InputOf<'assetRelationRevise'>

const stance = z.enum(CLAIM_STANCES)

const createKnowledgeInput = z.object({
  projectId: id,
  knowerAssetId: id,
  fact: text,
  stance,
  learnedChapterId: chapterId,
}) satisfies InputOf<'knowledgeCreate'>

const updateKnowledgeInput = z.object({
  id,
  fact: text.optional(),
  stance: stance.optional(),
  learnedChapterId: chapterId,
}) satisfies InputOf<'knowledgeUpdate'>

/** The states and relations of assets, as the author corrects them. */
export function registerAssetLedgerHandlers(getDatabase: DatabaseAccessor): void {
  // The wrapper stands outside the transaction, so an error thrown by the task has already left
  // the transaction when it gets there.
  const write = <T>(task: (connection: Connection) => T) =>
    surfacingLedgerRefusals(() => getDatabase().writeTransaction(task))

  const words = accessToWords(getDatabase)
  answer('assetStateProjection', z.object({ projectId: id, assetId: id }), ({ projectId, assetId }) =>
    words.read((connection) => readAssetStateProjection(connection, projectId, assetId)),
  )
  answer('assetStateApplyEdits', stateEditsInput, (edits) =>
    surfacingLedgerRefusals(() => words.write((connection) => applyAuthorAssetStateEdits(connection, edits))),
  )
  answer('assetRelationRecordChange', recordRelationInput, ({ projectId, ...change }) =>
    write((connection) => {
      const { action, relationRef, sourceChapterId } = change
      // Clearing passes on only the reference and the chapter; asset ids, type and description
      // sent along are dropped. A missing reference becomes an empty string for
      // recordRelationChange to judge.
      if (action === 'clear') {
        return recordRelationChange(connection, projectId, {
          action,
          relationRef: relationRef ?? '',
          sourceChapterId,
        })
      }
      // Fields left out become empty strings to satisfy the types, while description and
      // relationRef pass through the spread unchanged.
      const { sourceAssetId = '', targetAssetId = '', relationType = '' } = change
      return recordRelationChange(connection, projectId, {
        ...change,
        action,
        sourceAssetId,
        targetAssetId,
        relationType,
      })
    }),
  )
  // With the chapter omitted, the reference alone picks what is revised. Otherwise the record is
  // looked up by reference and chapter together, and null counts as a given chapter value. Turning
  // null into undefined on the way would therefore take the other branch.
  answer(
    'assetRelationRevise',
    reviseRelationInput,
    ({ projectId, relationRef, sourceChapterId, ...patch }) =>
      write((connection) =>
        sourceChapterId === undefined
          ? reviseRelationByRef(connection, projectId, relationRef, patch)
          : reviseRelationChange(
              connection,
              projectId,
              relationChangeId(connection, projectId, relationRef, sourceChapterId),
              patch,
            ),
      ),
  )
  answer(
    'assetRelationRetractRef',
    z.object({ projectId: id, relationRef: id }),
    ({ projectId, relationRef }) =>
      write((connection) => {
        retractRelationRef(connection, projectId, relationRef)
        return { ok: true as const }
      }),
  )
}

export function registerKnowledgeHandlers(getDatabase: DatabaseAccessor): void {
  const write = <T>(task: (connection: Connection) => T) =>
    surfacingLedgerRefusals(() => getDatabase().writeTransaction(task))

  // Without a novel id the list is not narrowed to one novel.
  answer('knowledgeList', z.object({ assetId: id, projectId: id.optional() }), (input) =>
    getDatabase().read((connection) => listKnowledge(connection, input)),
  )
  answer('knowledgeCreate', createKnowledgeInput, (entry) =>
    write((connection) => createKnowledge(connection, entry)),
  )
  // An update may retract one record and save another, so both steps have to share one
  // transaction.
  answer('knowledgeUpdate', updateKnowledgeInput, (change) =>
    write((connection) => updateKnowledge(connection, change)),
  )
  answer('knowledgeDelete', z.object({ id }), ({ id: entryId }) =>
    write((connection) => deleteKnowledge(connection, entryId)),
  )
}
