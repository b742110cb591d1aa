import { toolRow } from '../../../shared/assistant/index.ts'
import { digestOf, type LocalDatabase } from '../../runtime/index.ts'
import type { AssistantTool } from '../calls/index.ts'
import { type AssistantRun, keepToolBundle } from '../record/index.ts'

/** By this one knows whether two runs could call the same tools. Their order, and what is loaded late, belong to it. */
export const hashToolBundle = (
  tools: readonly Pick<AssistantTool, 'name' | 'description' | 'inputSchema'>[],
): string =>
  digestOf(
    tools.map(({ name, description, inputSchema }) => {
      const { lazyGroup, approval } = toolRow(name) ?? {}
      return { name, description, inputSchema, lazyGroup, approval }
    }),
  )

/** A run keeps the tools that it has begun with under their digest. */
export async function toolBundleOf(
  database: LocalDatabase,
  run: AssistantRun,
  tools: readonly AssistantTool[],
): Promise<string> {
  if (run.toolBundleHash) return run.toolBundleHash
  const hash = hashToolBundle(tools)
  await database.writeTransaction((db) => keepToolBundle(db, run.id, hash), 'streamed')
  return hash
}
