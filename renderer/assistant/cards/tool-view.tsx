import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { ApprovalGroup } from './approval/index.ts'
import { AskToolRenderer } from './ask/index.ts'
import { GenericToolRenderer } from './generic-tool.tsx'

/** One call as the author sees it. */
export function ToolView({ item }: { item: ToolItem }) {
  const { interaction } = item
  if (interaction?.kind === 'ask') return <AskToolRenderer item={item} />
  if (interaction) return <ApprovalGroup items={[item]} />
  return <GenericToolRenderer item={item} />
}
