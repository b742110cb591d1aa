/*
 * Ties each plotline request to a zod schema and to the function that serves it. Changes run
 * inside a write transaction, while reads go through either the plain reader or the one from
 * accessToWords. The handlers mostly pass results on untouched, so refusals such as a version
 * conflict reach the caller as ordinary answers.
 */
import { z } from 'zod'
import type { PlotlineRequests } from '../../../shared/story/index.ts'
import { answer, surfacingLedgerRefusals } from '../../ipc/index.ts'
import { accessToWords } from '../../novel/index.ts'
import type { Connection, DatabaseAccessor } from '../../runtime/index.ts'
import { getWritingFrontierOrder, resolveChapterAnchor } from '../facts/index.ts'
import {
  linkPlotlineAsset,
  listPlotlineAssetLinksForProject,
  listPlotlinesForAsset,
  unlinkPlotlineAsset,
} from './asset-links.ts'
import { readPlotlineEffectTimelineAtAnchor } from './effect-timeline.ts'
import { listForeshadowLensFromEffects } from './foreshadowing.ts'
import { listPlotlinesWithMarks } from './marks.ts'
import { createPlotline, deletePlotline, findPlotline, updatePlotline } from './plotlines.ts'
import {
  acceptProposalAsNewPlotline,
  attachProposalToPlotline,
  discardPlotlineProposal,
  listPlotlineProposals,
} from './proposals.ts'

/**
 * Only type and length are checked here; an empty or unknown id passes and is left to the called
 * function.
 */
const id = z.string().max(200)
const text = z.string().max(10_000)

/**
 * Used with satisfies: a schema whose parsed output no longer fits the shared request type fails
 * to compile.
 */
type InputOf<K extends keyof PlotlineRequests> = z.ZodType<PlotlineRequests[K]['input']>

/**
 * Shared by create and update. The nullish fields accept null as well as being left out; priority
 * and tags may be left out but not be null.
 */
const fields = {
  priority: z.number().finite().optional(),
  tags: z.array(z.string().max(200)).max(200).optional(),
  intentSummary: text.nullish(),
  expectedResolutionOutlineNodeId: id.nullish(),
  revealNotBeforeOutlineNodeId: id.nullish(),
  agentGuidance: text.nullish(),
}
const name = z.string().max(500)

/**
 * A blank name passes this schema; createPlotline is what refuses it.
 */
const createInput = z.object({ ...fields, projectId: id, name }) satisfies InputOf<'plotlineCreate'>
/**
 * The expected version is mandatory, since the update compares it with the stored one. Abandoning
 * is offered here and not in the create schema.
 */
const updateInput = z.object({
  ...fields,
  id,
  expectedVersion: z.int(),
  name: name.optional(),
  abandoned: z.boolean().optional(),
}) satisfies InputOf<'plotlineUpdate'>

export function registerPlotlineHandlers(getDatabase: DatabaseAccessor): void {
  // The database is fetched at each call, not at registration, so registering the handlers does
  // not itself open one.
  const read = <T>(task: (connection: Connection) => T): T => getDatabase().read(task)
  // The wrapper sits outside the transaction, so an error has already left the transaction when it
  // gets there.
  const write = <T>(task: (connection: Connection) => T) =>
    surfacingLedgerRefusals(() => getDatabase().writeTransaction(task))
  const done = { ok: true as const }
  const projectInput = z.object({ projectId: id })
  const linkInput = z.object({ plotlineId: id, assetId: id, linkRole: name.nullish() })

  // The reads that depend on a place in the book use this accessor. The list takes no anchor from
  // the caller and stands at the writing frontier.
  const words = accessToWords(getDatabase)
  answer('plotlineList', projectInput, ({ projectId }) =>
    words.read((connection) =>
      listPlotlinesWithMarks(connection, projectId, getWritingFrontierOrder(connection, projectId)),
    ),
  )
  answer(
    'plotlineTimeline',
    z.object({ plotlineId: id, anchorChapterId: id.nullish() }),
    ({ plotlineId, anchorChapterId }) =>
      words.read((connection) => {
        // The caller sends no project id, so the line is looked up first and its own project is
        // used to resolve the anchor.
        const plotline = findPlotline(connection, plotlineId)
        // An unknown line has an empty timeline; it is not an error.
        if (!plotline) return []
        const { place } = resolveChapterAnchor(connection, plotline.projectId, anchorChapterId)
        return readPlotlineEffectTimelineAtAnchor(connection, plotline.projectId, plotline.id, place)
      }),
  )
  answer(
    'plotlineForeshadowLens',
    z.object({ projectId: id, anchorChapterId: id.nullish() }),
    ({ projectId, anchorChapterId }) =>
      words.read((connection) => {
        const { place } = resolveChapterAnchor(connection, projectId, anchorChapterId)
        return listForeshadowLensFromEffects(connection, projectId, place)
      }),
  )
  answer('plotlineCreate', createInput, (input) => write((connection) => createPlotline(connection, input)))
  // A stale version does not throw: the answer has the status 'conflict' and the current line.
  answer('plotlineUpdate', updateInput, (input) => write((connection) => updatePlotline(connection, input)))
  answer(
    'plotlineDelete',
    z.object({ plotlineId: id, expectedVersion: z.int() }),
    ({ plotlineId, expectedVersion }) =>
      write((connection) => deletePlotline(connection, plotlineId, expectedVersion)),
  )
  // Linking an asset that is already linked updates its role.
  answer('plotlineAssetLink', linkInput, ({ plotlineId, assetId, linkRole }) =>
    write((connection) => {
      linkPlotlineAsset(connection, plotlineId, assetId, linkRole)
      return done
    }),
  )
  answer('plotlineAssetUnlink', linkInput.omit({ linkRole: true }), ({ plotlineId, assetId }) =>
    write((connection) => {
      unlinkPlotlineAsset(connection, plotlineId, assetId)
      return done
    }),
  )
  answer('plotlineAssetListForAsset', z.object({ assetId: id }), ({ assetId }) =>
    read((connection) => listPlotlinesForAsset(connection, assetId)),
  )
  answer('plotlineAssetListForProject', projectInput, ({ projectId }) =>
    read((connection) => listPlotlineAssetLinksForProject(connection, projectId)),
  )

  // Once a proposal is accepted or discarded, deciding it again the same way answers 'gone'.
  const proposalInput = z.object({ proposalId: id })
  answer('plotlineProposalList', projectInput, ({ projectId }) =>
    read((connection) => listPlotlineProposals(connection, projectId)),
  )
  answer('plotlineProposalAcceptAsNew', proposalInput, ({ proposalId }) =>
    write((connection) => acceptProposalAsNewPlotline(connection, proposalId)),
  )
  answer('plotlineProposalAttach', proposalInput.extend({ plotlineId: id }), ({ proposalId, plotlineId }) =>
    write((connection) => attachProposalToPlotline(connection, proposalId, plotlineId)),
  )
  answer('plotlineProposalDiscard', proposalInput, ({ proposalId }) =>
    write((connection) => discardPlotlineProposal(connection, proposalId)),
  )
}
