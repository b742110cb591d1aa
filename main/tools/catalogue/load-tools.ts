import { z } from 'zod'
import { lazyGroupOf, type ToolGroup } from '../../../shared/assistant/index.ts'
import { type AssistantTool, DocumentError, enqueueToolObservation } from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { loadToolGroups } from '../../assistant/record/index.ts'
import { defineTool, type ToolDefinition } from './tool.ts'

/** What a model does with the tools of each group. */
const PURPOSES: Record<ToolGroup, string> = {
  novel: 'figures, chapters, people, places and things of the novel',
  planning: 'title, length and style of the novel; relationships, plotlines, outlines',
  chapter: 'beats of the next chapter; what a written chapter tells; worn and risky words in it',
  skills: 'skills that the author has or wants',
  files: 'files that the author has attached',
  guide: 'how this program is used',
  helpers:
    'helpers that write planned chapters side by side, or look something up in the novel or on the web while you go on',
  research: 'books that the author wants taken apart, the reports on them, and charts of what readers read',
  templates: "the author's templates for novels, and new ones from a report or a design of their own",
}

const MAX_NAMES = 8
const MAX_NAME_LENGTH = 128
/** Of the definitions that join the list at once. */
const MAX_BYTES = 24 * 1024

/**
 * Loads tools that few messages need. A group comes as a whole, for each change of the list costs the provider's cache, and
 * stays with the conversation.
 */
export function loadTools(scope: ToolScope, tools: readonly AssistantTool[]): ToolDefinition {
  const groupOf = (name: string) => lazyGroupOf(name, scope)
  const lazy = tools.filter(({ name }) => groupOf(name))
  const within = (group?: ToolGroup) => lazy.filter(({ name }) => groupOf(name) === group)
  const groups = [...new Set(lazy.flatMap(({ name }) => groupOf(name) ?? []))]
  const catalogue = groups.map(
    (group) =>
      `- ${PURPOSES[group]}: ${within(group)
        .map(({ name }) => name)
        .join(', ')}`,
  )
  return defineTool({
    description:
      'Load tools that are not in your list yet, all that the task needs in one call. They can be called from your next step on.',
    // Some servers refuse a tool with a long description; those of fields have no limit.
    input: z.strictObject({
      toolNames: z.array(z.string()).describe(['What there is:', ...catalogue].join('\n')),
    }),
    async run({ toolNames }) {
      if (
        !toolNames.length ||
        toolNames.length > MAX_NAMES ||
        toolNames.some((name) => name.length > MAX_NAME_LENGTH)
      )
        throw new DocumentError(
          'DISCOVERY_LIMIT',
          `Request from 1 to ${MAX_NAMES} catalog tool names at a time.`,
        )
      const wanted = [...new Set(toolNames.flatMap((name) => groupOf(name) ?? []))]
      const loaded = wanted.flatMap(within)
      const definitions = loaded.map(({ name, description, inputSchema }) => ({
        name,
        description,
        inputSchema,
      }))
      if (wanted.length > 1 && Buffer.byteLength(JSON.stringify(definitions)) > MAX_BYTES)
        throw new DocumentError('DISCOVERY_LIMIT', 'Discovery result is too large. Request fewer tool names.')
      await enqueueToolObservation(scope, (connection) => loadToolGroups(connection, scope.sessionId, wanted))
      const names = tools.map(({ name }): string => name)
      const unknown = toolNames.filter((name) => !names.includes(name))
      const catalog = lazy.map(({ name }) => name).join(', ')
      return {
        tools: [...new Set([...loaded.map(({ name }) => name), ...toolNames])].filter((name) =>
          names.includes(name),
        ),
        ...(unknown.length > 0 && {
          errors: unknown.map((name) => `Unknown tool: '${name}'. Available tools: [${catalog}]`),
        }),
      }
    },
  })
}
