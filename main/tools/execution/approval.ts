import type { AgentSettings, ToolRow } from '../../../shared/assistant/index.ts'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import type { ApprovalVerdict } from '../../assistant/calls/index.ts'
import type { ProposedChange } from '../catalogue/tool.ts'

/** Documents that belong to a novel or a template; whatever else is written changes how the assistant itself works. */
const WORKS = ['app://projects/', 'app://templates/']

/** Whether the author decides on a call. Its target names a capability only where it can be allowed for good. */
export function judgeApproval(
  { approvalMode, alwaysAllowTools }: AgentSettings,
  { approval, alwaysAsk = [], capability }: ToolRow,
  input: unknown,
  { asks, ...target }: ProposedChange = {},
): ApprovalVerdict {
  if (asks === 'never') return { needed: false, target }
  const asksAlways =
    asks === 'always' ||
    approval === 'always' ||
    alwaysAsk.includes(String(asObject(input)?.action)) ||
    (approval === 'by-document' && !WORKS.some((start) => target.path?.startsWith(start)))
  if (asksAlways || !capability) return { needed: asksAlways || approvalMode === 'manual', target }
  const isAllowed = approvalMode === 'auto' || alwaysAllowTools.includes(capability)
  return { needed: !isAllowed, target: { ...target, capability } }
}
