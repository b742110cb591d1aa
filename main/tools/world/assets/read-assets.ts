/*
 * Gives the model up to four asset profiles and records what it has thereby seen. For each id it
 * checks visibility, reads the profile, notes the shown texts and adds refs to the relations.
 * Those notes are what manage_assets-style updates look up before they replace a text as a whole,
 * so noting has to follow what was really shown.
 */
import { z } from 'zod'
import { DocumentError, enqueueToolObservation, observeObject } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { isAssetVisibleInProject } from '../../../story/index.ts'
import { defineTool } from '../../catalogue/tool.ts'
import { assetTarget } from '../../story/list-assets.ts'
import { readHistories } from '../relationships/histories.ts'
import { noteShownProfile, readAssetProfile } from './profile.ts'

const MAX_ASSETS = 4

export const readAssets = (scope: ToolScope) =>
  defineTool({
    description:
      'Read up to 4 world asset profiles by IDs from list_assets. For one asset, includeRelationshipHistory shows reached relationship changes before an exact correction. Project scope includes linked global assets. Does not read settled Story Ledger events.',
    input: z.strictObject({
      ids: z.array(z.string().min(1).max(128)).min(1).max(MAX_ASSETS),
      scope: z.enum(['global', 'project']).nullish(),
      includeRelationshipHistory: z.boolean().nullish(),
    }),
    handles: { ids: 'asset' },
    observes: 'asset',
    run: ({ ids, scope: wanted, includeRelationshipHistory: withHistory }, { call }) =>
      enqueueToolObservation(scope, (connection) => {
        const projectId = assetTarget(connection, scope, wanted ?? null)
        // Used when there is no novel to look in: the asset must then belong to none, have global
        // scope and not be deleted.
        const isGlobal = connection.prepare(
          "SELECT 1 FROM assets WHERE id = ? AND project_id IS NULL AND scope = 'global' AND deleted_at IS NULL",
        )
        const items = ids.map((id) => {
          const isVisible = projectId
            ? isAssetVisibleInProject({ database: connection, projectId }, id)
            : isGlobal.get(id)
          // Notes are given whole just when one asset is asked for; with two or more ids, long
          // ones are cut.
          const profile = isVisible
            ? readAssetProfile(connection, projectId, id, ids.length === 1)
            : undefined
          // One id that is hidden or gone fails the whole call, so the model never gets a partial
          // list.
          if (!profile)
            throw new DocumentError(
              'ASSET_UNAVAILABLE',
              'Asset is unavailable in this scope. Use list_assets for current IDs.',
            )
          // Takes the profile as it was cut, so the unseen end of long notes is not taken for
          // seen.
          noteShownProfile(connection, call, profile)
          const relations = profile.relations.map((relation) => {
            const { relationRef, revision } = relation
            // A relation without a revision is still shown, but without a ref.
            if (revision === null) return relation
            return {
              ref: observeObject(connection, scope, 'relationship', relationRef, revision),
              ...relation,
            }
          })
          // Histories need a novel. Without one this is undefined, and spreading it below adds
          // nothing.
          const history =
            withHistory && projectId ? readHistories(connection, scope, projectId, id) : undefined
          return { ...profile, relations, ...history }
        })
        return { items }
      }),
  })
