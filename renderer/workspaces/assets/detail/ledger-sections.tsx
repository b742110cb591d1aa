/*
 * Renders the parts of an asset's record that come from the ledger and the plotlines, each as a
 * section of its own. The sections that take a Part share one order of checks: absent renders
 * nothing, a failed read renders an error, an empty list renders nothing, and only then does the
 * titled section appear. The list of state changes comes in as a plain array and is shown only
 * when it adds to the current state. Chapter origins are worded by one shared function, so that
 * states, changes and knowledge read alike.
 */
import type {
  AssetStateChange,
  AssetStateProjection,
  ClaimStance,
  KnowledgeEntry,
} from '../../../../shared/story/index.ts'
import { type MessageKey, StatusMessage, type Translate, useTranslation } from '../../../shell/index.ts'
import { DetailSection } from '../../../story/index.ts'
import type { Part } from './use-asset-record.ts'

/**
 * Typed as a Record over ClaimStance, so that a stance added to the type fails to compile until it
 * has a label here.
 */
export const stanceLabelKeys: Record<ClaimStance, MessageKey> = {
  believes: 'assets.stance.believes',
  suspects: 'assets.stance.suspects',
  rejects: 'assets.stance.rejects',
  unknown: 'assets.stance.unknown',
}

/** From which chapter on something holds; without one, since before the story. */
export const describeStateOrigin = (orderIndex: number | null | undefined, t: Translate): string =>
  orderIndex == null ? t('assets.detail.fromStart') : t('assets.detail.chapterN', { index: orderIndex })

/**
 * The space inside the span parts the origin from the text before it, since JSX drops the line
 * break between the two.
 */
const Origin = ({ children }: { children: string }) => (
  <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)"> {children}</span>
)

const Failure = ({ messageKey }: { messageKey: MessageKey }) => {
  const { t } = useTranslation()
  return <StatusMessage tone="error">{t(messageKey)}</StatusMessage>
}

/** How things stand with the asset at the end of what is written. */
export function AssetCurrentState({ state }: { state: Part<AssetStateProjection> }) {
  const { t } = useTranslation()
  // Absent and failed have to be ruled out first: only then does the type narrow to the object
  // that carries a value.
  if (!state) return null
  if (state === 'failed') return <Failure messageKey="assets.detail.stateFailed" />
  const { entries } = state.value
  if (entries.length === 0) return null
  return (
    <DetailSection title={t('assets.detail.currentStatus')}>
      <dl className="grid grid-cols-[minmax(56px,auto)_minmax(0,1fr)] gap-x-3 gap-y-1.5">
        {entries.map(({ facet, value, sourceChapter }) => (
          <div key={facet} className="contents">
            <dt className="max-w-28 wrap-anywhere text-(--color-text-secondary)">{facet}</dt>
            <dd className="wrap-anywhere">
              {value}
              <Origin>{describeStateOrigin(sourceChapter?.orderIndex, t)}</Origin>
            </dd>
          </div>
        ))}
      </dl>
    </DetailSection>
  )
}

/** Whether the history tells more than how things stand now. */
export function stateChangesAddInformation(changes: readonly AssetStateChange[]): boolean {
  // Two changes of the facet "place" give 1 facet for 2 changes, so there is an earlier value to
  // tell of. One change each of "place" and "mood" gives 2 for 2 and adds nothing, unless one of
  // them is a clear. An empty list gives 0 for 0 and no clear, hence false.
  const facets = new Set(changes.map(({ facet }) => facet))
  return facets.size < changes.length || changes.some(({ action }) => action === 'clear')
}

/**
 * Has no case for a failed read, so the caller hands over a list in any event. A change that sets
 * a facet without a value is worded with an empty text.
 */
export function AssetStateChanges({ changes }: { changes: readonly AssetStateChange[] }) {
  const { t } = useTranslation()
  if (!stateChangesAddInformation(changes)) return null
  return (
    <DetailSection title={t('assets.detail.stateChanges')}>
      <ul className="flex max-h-40 flex-col gap-1 overflow-y-auto">
        {changes.map(({ id, facet, action, value, sourceChapter }) => (
          <li key={id} className="flex justify-between gap-3">
            <span className="min-w-0 wrap-anywhere">
              {action === 'clear'
                ? t('assets.detail.stateCleared', { facet })
                : t('assets.detail.stateSet', { facet, value: value ?? '' })}
            </span>
            <Origin>{describeStateOrigin(sourceChapter?.orderIndex, t)}</Origin>
          </li>
        ))}
      </ul>
    </DetailSection>
  )
}

export function PlotlineBindings({
  plotlines,
}: {
  /**
   * Absent for events and for assets that the ledger's novel doesn't own, as readAssetRecord
   * doesn't ask for those; the section is then left out without an error.
   */
  plotlines: Part<{ plotlineId: string; plotlineName: string }[]>
}) {
  const { t } = useTranslation()
  if (!plotlines) return null
  if (plotlines === 'failed') return <Failure messageKey="assets.detail.plotlinesFailed" />
  if (plotlines.value.length === 0) return null
  return (
    <DetailSection title={t('assets.detail.plotlineBindings')}>
      <ul className="flex flex-wrap gap-1">
        {plotlines.value.map(({ plotlineId, plotlineName }) => (
          <li
            key={plotlineId}
            className="manuscript max-w-full truncate rounded-(--radius-inner) border border-(--color-border) px-2 text-(length:--text-supporting-size)/(--text-supporting-leading)"
          >
            {plotlineName}
          </li>
        ))}
      </ul>
    </DetailSection>
  )
}

/** All that the character learned, suspected, rejected or forgot, in the order of the story. */
export function KnowledgeLedger({ knowledge }: { knowledge: Part<KnowledgeEntry[]> }) {
  // Entries keep the order in which they arrive, as nothing is sorted here. Stance and chapter are
  // translated first and then put into one combined message; an entry without a chapter order
  // reads as known from the start.
  const { t } = useTranslation()
  if (!knowledge) return null
  if (knowledge === 'failed') return <Failure messageKey="assets.detail.knowledgeFailed" />
  if (knowledge.value.length === 0) return null
  return (
    <DetailSection title={t('assets.detail.knowledge.title')}>
      <ul className="flex max-h-50 flex-col gap-2 overflow-y-auto">
        {knowledge.value.map(({ id, fact, stance, learnedChapterOrder }) => (
          <li key={id} className="wrap-anywhere">
            {fact}
            <Origin>
              {t('assets.detail.knowledge.meta', {
                stance: t(stanceLabelKeys[stance]),
                chapter: describeStateOrigin(learnedChapterOrder, t),
              })}
            </Origin>
          </li>
        ))}
      </ul>
    </DetailSection>
  )
}
