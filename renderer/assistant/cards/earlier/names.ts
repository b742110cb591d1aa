/*
 * Finds names for the ids that earlier calls stored. `useNames` reads outline nodes and assets and
 * returns a lookup, which `useNamedChange` combines with a read of the changed asset to rewrite a
 * change in names. The lookup gives undefined until the reads have answered.
 */
import type { WorldChange } from '../../../../shared/assistant/index.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { findSession, useSessionGroups } from '../../sessions/use-session-groups.ts'
import { useRunIdentity } from '../decisions/index.ts'
import { textOf } from '../result.ts'
import type { Told } from './changes.ts'

/** The novel of the conversation. */
export function useConversationNovel(): string | undefined {
  const { sessionId } = useRunIdentity()
  const { value: groups = [] } = useSessionGroups()
  return findSession(groups, sessionId)?.projectId ?? undefined
}

/** Earlier calls knew assets and volumes by their ids alone. Nothing for what is gone. */
export function useNames(ids: { assets?: readonly string[]; volumes?: readonly string[] }) {
  const { assets = [], volumes = [] } = ids
  const projectId = useConversationNovel()
  // Reads the nodes of the whole novel, so the key needs only the novel. The condition on
  // `projectId` is what makes the `!` above it hold.
  const { value: nodes } = useRead(
    `earlier-volumes:${projectId}`,
    () => quillVane.listOutlineNodes(projectId!),
    { shows: ['outline'], projectId, isEnabled: volumes.length > 0 && projectId !== undefined },
  )
  // The answers keep the order of `assets`, which lets the lookup go by index. An id that isn't
  // among them has index -1, finds nothing here and is then sought among the nodes.
  const { value: found } = useRead(
    `earlier-assets:${assets.join()}`,
    () => Promise.all(assets.map((id) => quillVane.getAsset({ id }))),
    { isEnabled: assets.length > 0 },
  )
  return (id: string): string | undefined =>
    found?.[assets.indexOf(id)]?.name ?? nodes?.find((node) => node.id === id)?.title
}

/** Earlier calls named by its id what they changed. */
export function useNamedChange(change: WorldChange, { args }: Told): WorldChange {
  const { t } = useTranslation()
  const assetId = textOf(args.assetId) ?? ''
  const idsIn = (wanted: string) =>
    change.things.flatMap(({ fields }) =>
      fields.flatMap(({ field, after }) => (field === wanted && after ? after : [])),
    )
  const nameOf = useNames({ assets: idsIn('viewpoint'), volumes: idsIn('volume') })
  const { value: asset } = useRead(`earlier-asset:${assetId}`, () => quillVane.getAsset({ id: assetId }), {
    isEnabled: assetId !== '',
  })
  // A name that the change already has is kept; otherwise the name of the asset is used, then the
  // one in the arguments, then a general word.
  const things = change.things.map((thing) => ({
    ...thing,
    // Most calls said nothing of it.
    kind: thing.kind === 'custom' ? (asset?.type ?? thing.kind) : thing.kind,
    name: thing.name || (asset?.name ?? textOf(args.name) ?? t('ai.assistant.artifact.assetTitle')),
    fields: thing.fields.flatMap((field) => {
      // Only these two fields hold ids. If no name is found for one, the empty list makes
      // `flatMap` drop the field, so the bare id isn't shown.
      if (!field.after || (field.field !== 'viewpoint' && field.field !== 'volume')) return field
      const after = nameOf(field.after)
      return after ? { ...field, after } : []
    }),
  }))
  return { ...change, things }
}
