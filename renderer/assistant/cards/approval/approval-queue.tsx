/*
 * Lets the author go through waiting approvals one at a time, or approve several with one button.
 * All cards stay mounted and report their readiness into one map here, keyed by interaction id,
 * while only the active one draws itself. A decision goes from the card's buttons back to this
 * queue, which sends it to the main app and tracks sending and failure for each interaction. The
 * button for several reads the same map, so it stays disabled until each card it covers is ready.
 */
import { useCallback, useState } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { Button } from '../../../kit/index.ts'
import { type ApprovedChange, quillVane, showApproved, useTranslation } from '../../../shell/index.ts'
import { useKeptFocus, useRunIdentity, useSending } from '../decisions/index.ts'
import { documentNameOf, documentOf } from '../documents/index.ts'
import { toolLabelKey } from '../registry.ts'
import { ApprovalCard, type Readiness } from './approval-card.tsx'
import { type ApprovalDecision, approving } from './approval-controls.tsx'
import { type ApprovalInteraction, targetOf } from './target.ts'
import { endReason } from './unsent-reason.ts'

/** What deletes is decided by itself: behind another card nobody would see what goes. */
const isDecidedAlone = (interaction: ApprovalInteraction): boolean =>
  targetOf(interaction).change?.action === 'delete'

/**
 * The last report of one card; the prose is kept with it because approving several needs that of
 * cards which aren't drawn.
 */
interface Standing {
  readiness: Readiness
  prose: ApprovedChange | undefined
}

/** The changes that wait for the author, one card at a time. */
export function ApprovalQueue({ items }: { items: readonly ToolItem[] }) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const [selected, setSelected] = useState<string>()
  const { isSending, hasFailed, send } = useSending()
  const [standing, setStanding] = useState<ReadonlyMap<string, Standing>>(new Map())
  const onReadiness = useCallback((interactionId: string, readiness: Readiness, prose?: ApprovedChange) => {
    // Handing back the same map when nothing differs spares a render. A change needs a new map,
    // since React compares by identity and would miss an edit in place.
    setStanding((known) => {
      const before = known.get(interactionId)
      if (before?.readiness === readiness && before.prose === prose) return known
      return new Map(known).set(interactionId, { readiness, prose })
    })
  }, [])

  // Items that wait for something other than an approval are dropped here; if none is left,
  // nothing is drawn.
  const cards = items.flatMap((item) =>
    item.interaction?.kind === 'approval' ? { item, interaction: item.interaction } : [],
  )
  // Once the selected card is decided and leaves the items, its id matches nothing and the first
  // remaining card takes over.
  const active = cards.find(({ item }) => item.id === selected) ?? cards[0]
  // A hook, so it has to stand above the early return; hence the empty id when there is no card.
  const kept = useKeptFocus(active?.item.id ?? '')
  if (!active) return null

  function approve(interactions: readonly ApprovalInteraction[], decision: ApprovalDecision) {
    // Told before the answers go out, in one call for all of them. Cards without prose add nothing
    // to the list.
    showApproved(interactions.flatMap(({ interactionId }) => standing.get(interactionId)?.prose ?? []))
    // The answers are sent without waiting for one another, so each succeeds or fails by itself
    // and its card shows which.
    for (const interaction of interactions) void decide(interaction, decision)
  }

  async function decide({ interactionId }: ApprovalInteraction, decision: ApprovalDecision) {
    const hasArrived = await send(interactionId, () =>
      quillVane.respondToAiAssistantApproval({ ...run, interactionId, ...decision }),
    )
    // After a failed send this is skipped, and the card is still there for another try.
    if (hasArrived) endReason(run, interactionId, decision.reason)
  }

  /** What the card is about: a title of the author's, or the kind of text of which every novel has one. */
  function nameOf(item: ToolItem, interaction: ApprovalInteraction): string {
    // The title from the document comes first, then the name for its kind, then the title of the
    // target, and last the label of the tool.
    const document = documentOf(item)
    if (document.title || document.kind) return document.title ?? documentNameOf(document, t)
    return targetOf(interaction).title ?? t(toolLabelKey(item.toolName))
  }

  // Of four cards, one that deletes and one that is outdated, two are left and the button counts
  // 2. With three such cards only one is left, and there is no button. A card that has not
  // reported yet is counted.
  const together = cards.filter(
    ({ interaction }) =>
      !isDecidedAlone(interaction) && standing.get(interaction.interactionId)?.readiness !== 'outdated',
  )
  // One card that is pending, unreported or already being sent holds back the whole group. An
  // empty group would pass, but the button needs at least two.
  const canApproveAll = together.every(
    ({ interaction: { interactionId } }) =>
      standing.get(interactionId)?.readiness === 'ready' && !isSending(interactionId),
  )
  return (
    <div {...kept} className="flex flex-col gap-2">
      {cards.length > 1 && (
        <div
          role="group"
          aria-label={t('ai.assistant.approval.queue')}
          className="flex flex-wrap items-center gap-1"
        >
          {cards.map(({ item, interaction }, index) => (
            <Button
              key={item.id}
              size="sm"
              variant={item === active.item ? 'secondary' : 'ghost'}
              aria-pressed={item === active.item}
              label={`${index + 1}. ${nameOf(item, interaction)}`}
              onClick={() => setSelected(item.id)}
            />
          ))}
          <span className="ms-auto text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
            {cards.indexOf(active) + 1} / {cards.length}
          </span>
        </div>
      )}
      {cards.map(({ item, interaction }) => (
        <div key={item.id} hidden={item !== active.item}>
          <ApprovalCard
            item={item}
            interaction={interaction}
            isShown={item === active.item}
            isSending={isSending(interaction.interactionId)}
            hasFailed={hasFailed(interaction.interactionId)}
            onReadiness={onReadiness}
            onDecide={(decision) =>
              decision.approved ? approve([interaction], decision) : void decide(interaction, decision)
            }
          >
            {together.length > 1 && (
              <Button
                size="sm"
                label={t('ai.assistant.approval.approveRemaining', { count: together.length })}
                isDisabled={!canApproveAll}
                {...approving(() =>
                  approve(
                    together.map((card) => card.interaction),
                    { approved: true },
                  ),
                )}
              />
            )}
          </ApprovalCard>
        </div>
      ))}
    </div>
  )
}
