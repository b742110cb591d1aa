/*
 * Lets a proposed plotline be decided on within the conversation. The tool result supplies only
 * the project, the title and the id of the proposal; the proposal itself is read from the stored
 * lists and found by that id. Each decision triggers a new read, and once the id is no longer
 * listed, a plain row replaces the card.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import { ProposalRow } from '../../../story/index.ts'
import { recordsOf, textOf } from '../result.ts'
import { ToolCard } from '../tool-card.tsx'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/** A plotline that was found in a chapter: its author decides on it here, as long as nobody has. */
export function ProposalCard({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { projectId, items, title } = parsedRecord(item.resultPreview)
  const novel = { projectId: String(projectId) }
  const [proposed] = recordsOf(items)
  const read = useRead(
    `plotline-proposals:${novel.projectId}`,
    async () => {
      const [proposals, plotlines] = await Promise.all([
        quillVane.listPlotlineProposals(novel),
        quillVane.listPlotlines(novel),
      ])
      return { proposals, plotlines }
    },
    { shows: ['plotlines'], ...novel },
  )
  const name = textOf(title) ?? ''
  const { proposals = [], plotlines = [] } = read.value ?? {}
  const proposal = proposals.find(({ id }) => id === proposed?.id)
  // Also reached while the lists are still loading, when proposals is the empty default. Only a
  // present read.value shows that the proposal is really gone.
  if (!proposal)
    return (
      <ToolDisclosure
        item={item}
        label={
          <>
            <span className="manuscript">{name}</span>
            {read.value && ` · ${t('assets.plotlines.proposals.gone')}`}
          </>
        }
      />
    )
  return (
    <ToolCard label={t('ai.assistant.change.propose', { title: name })} isWaiting>
      <ProposalRow proposal={proposal} plotlines={plotlines} onDecided={read.refresh} />
    </ToolCard>
  )
}
