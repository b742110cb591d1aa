import type { z } from 'zod'
import type { ToolName } from '../../../shared/assistant/index.ts'
import type { ToolScope } from '../../assistant/index.ts'

/** What a tool's body gets beside its input. */
export interface ToolExecutionContext {
  instanceId: string
  runId: string
  toolName: ToolName
  /** Aborts when nobody waits for the result any longer. */
  signal: AbortSignal
}

/** A tool as its subject writes it. Whatever it can't do it refuses with a `DocumentError`. */
export interface ToolDefinition<Input = unknown> {
  /** For the model. It holds no dates, ids or counts, or the provider's cache would miss. */
  description: string
  input: z.ZodType<Input>
  /** Mends habits of models that only this tool knows. */
  prepare?: (input: unknown) => unknown
  run(input: Input, context: ToolExecutionContext): unknown
}

/** Infers the input's type from its schema. */
export const defineTool = <Input>(definition: ToolDefinition<Input>): ToolDefinition =>
  definition as ToolDefinition

/** Made for each turn. Null: not for this conversation. */
export type ToolFactory = (scope: ToolScope) => ToolDefinition | null
export type ToolFactories = Partial<Record<ToolName, ToolFactory>>
