import { quillVane, useRead } from '../../../shell/index.ts'
import { findSession, useSessionGroups } from '../../sessions/use-session-groups.ts'
import { useRunIdentity } from '../decisions/index.ts'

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
  const { value: nodes } = useRead(
    `earlier-volumes:${projectId}`,
    () => quillVane.listOutlineNodes(projectId!),
    { shows: ['outline'], projectId, isEnabled: volumes.length > 0 && projectId !== undefined },
  )
  const { value: found } = useRead(
    `earlier-assets:${assets.join()}`,
    () => Promise.all(assets.map((id) => quillVane.getAsset({ id }))),
    { isEnabled: assets.length > 0 },
  )
  return (id: string): string | undefined =>
    found?.[assets.indexOf(id)]?.name ?? nodes?.find((node) => node.id === id)?.title
}
