import type { AgentSettings, ToolRow } from '../../../shared/assistant/index.ts'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import type { ApprovalTarget, ApprovalVerdict } from '../../assistant/calls/index.ts'

/** Documents that belong to a novel or a template; whatever else is written changes how the assistant itself works. */
const WORKS = ['app://projects/', 'app://templates/']

/** Whether the author decides on a call. Its target names a capability only where it can be allowed for good. */
export function judgeApproval(
  { approvalMode, alwaysAllowTools }: AgentSettings,
  { approval, alwaysAsk = [], capability }: ToolRow,
  input: unknown,
  target: ApprovalTarget | undefined,
): ApprovalVerdict {
  const asksAlways =
    approval === 'always' ||
    alwaysAsk.includes(String(asObject(input)?.action)) ||
    (approval === 'by-document' && !WORKS.some((start) => target?.path?.startsWith(start)))
  if (asksAlways || !capability) return { needed: asksAlways || approvalMode === 'manual', target }
  const isAllowed = approvalMode === 'auto' || alwaysAllowTools.includes(capability)
  return { needed: !isAllowed, target: { ...target, capability } }
}
