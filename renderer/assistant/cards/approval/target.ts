import type { AssistantInteraction } from '../../../../shared/assistant/turn/index.ts'
import type { WorldChange } from '../../../../shared/assistant/world-changes.ts'
import { parsedRecord } from '../../../../shared/json.ts'

export type ApprovalInteraction = Extract<AssistantInteraction, { kind: 'approval' }>

/** What the author decides on, as the main process has frozen it. */
export interface ApprovalTarget {
  path?: string
  title?: string
  /** Only where calls like this one can be allowed for good. */
  capability?: string
  preview?: { before: string; after: string }
  /** Of the novel's world. */
  change?: WorldChange
  /** One that is to be sent out, and writes this chapter. */
  helper?: { chapter?: { title: string; number: number; hasText: boolean } }
}

export const targetOf = ({ inputPreview }: ApprovalInteraction): ApprovalTarget =>
  (parsedRecord(inputPreview).target as ApprovalTarget | undefined) ?? {}
