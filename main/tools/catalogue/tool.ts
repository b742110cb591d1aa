import type { z } from 'zod'
import type { ToolArtifactRef, ToolName, ToolReview } from '../../../shared/assistant/index.ts'
import type { ApprovalTarget } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { ToolInstance } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import type { ToolResourceAccess } from '../execution/slots.ts'
import type { ObservedKind } from './observe.ts'

type MaybeAsync<T> = T | Promise<T>

/** What a tool's body gets beside its input. */
export interface ToolExecutionContext {
  call: ToolInstance
  /** Aborts when nobody waits for the result any longer. */
  signal: AbortSignal
  /**
   * The only way in which a tool changes stored data: one transaction, which does not land once the call was stopped or
   * its time was over, and which leaves a receipt. What the task answers is kept as the call's result, or what `resultOf`
   * makes of it: should the program be killed before the body has ended, the card still tells what was saved.
   */
  write<T>(task: (connection: Connection) => T, resultOf?: (done: T) => unknown): Promise<T>
}

export interface ProposedChange extends Omit<ApprovalTarget, 'capability'> {
  /** What the author's settings don't decide: a change that takes something back asks in every mode. */
  asks?: 'always' | 'never'
}

/** A tool as its subject writes it. Whatever it can't do it refuses with a `DocumentError`. */
export interface ToolDefinition<Input = unknown> {
  /** For the model. It holds no dates, ids or counts, or the provider's cache would miss. */
  description: string
  input: z.ZodType<Input>
  /** Mends habits of models that only this tool knows. */
  prepare?: (input: unknown) => unknown
  /** Fields that take handles; the body gets the ids that they stand for. */
  handles?: Readonly<Record<string, ObservedKind>>
  /** What the result, or each of its `items`, is: the model gets a handle in place of its id and version. */
  observes?: ObservedKind
  /** Narrower than the tool's row: which calls must not run beside this one. */
  access?: (input: unknown) => ToolResourceAccess
  /**
   * What the author is to decide on. Asked before the call runs and before its author is; what can't be done is refused
   * here, so that nobody decides on it.
   */
  target?: (input: Input, call: ToolInstance) => MaybeAsync<ProposedChange>
  /** Where the time that the tool's row gives depends on the input. */
  timeoutMs?: (input: unknown) => number
  /** What a committed write has touched. */
  artifacts?: (receipt: Record<string, unknown>, call: ToolInstance) => ToolArtifactRef[]
  run(input: Input, context: ToolExecutionContext): unknown
  /**
   * What a call would change, or has changed, for the author's eyes. While it waits for them it refuses what could not be
   * written any longer, and the card says why.
   */
  review?: (input: Input, call: ToolInstance) => Promise<ToolReview>
  /** Puts back what a committed call has overwritten, unless somebody has changed it since. */
  undo?: (call: ToolInstance) => Promise<void>
}

/** Infers the input's type from its schema. */
export const defineTool = <Input>(definition: ToolDefinition<Input>): ToolDefinition =>
  definition as ToolDefinition

/** Made for each turn. Null: not for this conversation. */
type ToolFactory = (scope: ToolScope) => ToolDefinition | null
export type ToolFactories = Partial<Record<ToolName, ToolFactory>>
