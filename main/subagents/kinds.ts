import type { RunRole } from '../../shared/assistant/index.ts'
import type { Connection } from '../runtime/index.ts'

/** A kind of helper that a model asks for by name. Without a name it gets one that reads the novel, or writes a chapter. */
export interface HelperKind {
  /** Stored with each of them: it never changes. */
  profile: string
  role: RunRole
  /** For the model: what to send one out for. */
  purpose: string
  /** In the write that sends one out. */
  begin?(this: void, connection: Connection, sent: { childSessionId: string; parentRunId: string }): void
}

const kinds = new Map<string, HelperKind>()

/** Lets the assistant send out helpers of another kind. Their tools, prompt and limits follow from the role. */
export function registerHelperKind(kind: HelperKind): void {
  kinds.set(kind.profile, kind)
}

export const helperKinds = (): HelperKind[] => [...kinds.values()]
export const helperKind = (profile: string | undefined): HelperKind | undefined => kinds.get(profile ?? '')
