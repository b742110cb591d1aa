import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { RunIdentity, ToolArtifactRef } from '../../shared/assistant/index.ts'
import type { ToolItem } from '../../shared/assistant/turn/index.ts'
import type { MessageKey, Translate } from '../shell/index.ts'

/**
 * Something that can be looked at beside the conversation. Calls and messages name it the same way; what more the viewer of
 * a kind wants to know stands in a reference of its own. The title is the one that its author had given it when the link
 * was made: the viewer knows better.
 */
export interface ArtifactTabRef {
  kind: string
  id: string
  title?: string
  projectId?: string
}

export interface ArtifactViewerProps<Ref extends ArtifactTabRef = ArtifactTabRef> {
  artifact: Ref
  /** The conversation beside which it stands. */
  sessionId: string
  onClose: () => void
}

/** All that is known of one kind of such things. Without a row it has no viewer, and nothing links to it. */
export interface ArtifactKind<Ref extends ArtifactTabRef = ArtifactTabRef> {
  /** What things like this one are called. */
  label(ref: Ref): MessageKey
  icon(ref: Ref): LucideIcon
  Viewer(this: void, props: ArtifactViewerProps<Ref>): ReactNode
  /** What a call has written, where the viewer wants to know more of it than what it is; undefined where it shows nothing. */
  written?(ref: ToolArtifactRef, item: ToolItem, run: RunIdentity): Ref | undefined
  /** Several of them at once, where that is more than one after the other. */
  together?(refs: readonly Ref[]): ArtifactTabRef | undefined
}

type LoadKinds = () => Promise<Readonly<Record<string, ArtifactKind>>>

const loads: LoadKinds[] = []
const kinds = new Map<string, ArtifactKind>()

/** What pages show beside a conversation. The rows load with the assistant's pane, each under the name of its kind. */
export function registerArtifactKinds(load: LoadKinds): void {
  loads.push(load)
}

export async function loadArtifactKinds(): Promise<void> {
  const loaded = await Promise.all(loads.map((load) => load()))
  for (const rows of loaded) for (const [name, kind] of Object.entries(rows)) kinds.set(name, kind)
}

/** Undefined for what nobody can show. */
export const artifactKind = ({ kind }: Pick<ArtifactTabRef, 'kind'>): ArtifactKind | undefined =>
  kinds.get(kind)

/** Two references with the same key open the same tab. */
export const tabKey = ({ kind, id }: ArtifactTabRef): string => `${kind}:${id}`

export function artifactLabel(ref: ArtifactTabRef, t: Translate): string {
  const key = artifactKind(ref)?.label(ref)
  return ref.title || (key ? t(key) : '')
}
