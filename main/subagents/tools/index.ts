/*
 * Ties four tool names to the factories that build those tools for a given scope.
 */
import type { ToolFactories } from '../../tools/index.ts'
import { spawnSubagent } from './spawn.ts'
import { messageTool, reportTool, waitTool } from './talk.ts'

export const helperTools: ToolFactories = {
  spawn_subagent: spawnSubagent,
  wait_for_subagents: waitTool,
  message_subagent: messageTool,
  submit_subagent_report: reportTool,
}
