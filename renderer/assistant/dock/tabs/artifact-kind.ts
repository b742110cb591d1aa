import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import type { MessageKey } from '../../../shell/index.ts'

/** All that the dock has to know of one kind of thing that can be looked at beside the conversation. */
export interface ArtifactKind<Ref extends { kind: string }> {
  /** Two references with the same key open the same tab. */
  keyOf: (ref: Ref) => string
  /** What things of this kind are called, where one has no title. */
  label: MessageKey
  icon: LucideIcon | ((ref: Ref) => LucideIcon)
  /** The title that its author has given it. */
  titleOf?: (ref: Ref) => string | undefined
  /** The same reference, after the thing got another title. */
  retitled?: (ref: Ref, title: string) => Ref
  Viewer: ComponentType<{ artifact: Ref; sessionId: string; onClose: () => void }>
}
