import { mayHold, TOOLS, type ToolName } from '../../../shared/assistant/index.ts'
import type { SkillAgent } from '../../../shared/skills/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { bindTool, type BoundTool } from '../execution/bind.ts'
import { loadTools } from './load-tools.ts'
import type { ToolFactories } from './tool.ts'

const loaders: (() => Promise<ToolFactories>)[] = []

/** Offers the tools of a subject. They are loaded with the first turn: no start should pay for them. */
export function registerTools(load: () => Promise<ToolFactories>): void {
  loaders.push(load)
}

export const loadFactories = async (): Promise<ToolFactories> =>
  Object.assign({}, ...(await Promise.all(loaders.map((load) => load()))))

/** What an assistant of the author's can do, for whoever writes down how it is to work. */
export async function listAuthorTools(agent: SkillAgent): Promise<ToolName[]> {
  const factories = await loadFactories()
  const holder = { role: 'author', scopeType: agent === 'writing' ? 'project' : 'global' } as const
  return (Object.keys(TOOLS) as ToolName[]).filter((name) => factories[name] && mayHold(name, holder))
}

/** The tools of one turn, in the order of the table. A row that nobody has registered is not offered. */
export async function createAssistantTools(scope: ToolScope): Promise<BoundTool[]> {
  const factories = await loadFactories()
  const tools = (Object.keys(TOOLS) as ToolName[]).flatMap((name) => {
    const definition = mayHold(name, scope) && factories[name]?.(scope)
    return definition ? [bindTool(name, definition, scope)] : []
  })
  return mayHold('load_tools', scope)
    ? [...tools, bindTool('load_tools', loadTools(scope, tools), scope)]
    : tools
}
