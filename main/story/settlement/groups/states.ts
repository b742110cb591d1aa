/*
 * Settles what a chapter says about the lasting states of assets: that a facet has a value from
 * now on, or holds no longer. recordAfter turns an item, together with the record it revises if
 * there is one, into a full record or throws a refusal; save and retract then change the ledger
 * under the chapter being settled. Asset and facet together are the key, and spellingOf brings a
 * facet to its stored spelling, so that keys and SQL lookups compare equal strings.
 */
import { statement } from '../../../runtime/index.ts'
import { facetEverSet, recordStateDelta, retractStateDelta } from '../../ledger/index.ts'
import { findProjectAsset } from '../../membership.ts'
import { comparableName } from '../../names.ts'
import type { ChangesetItem } from '../changeset.ts'
import type { ChapterState } from '../preparation.ts'
import { refuseItem } from '../refusals.ts'
import { assetName, given, ofOtherChapter, type RecordGroup, type Settling } from './group.ts'

export const stateGroup: RecordGroup<ChangesetItem<'states'>, ChapterState> = {
  section: 'states',
  keyOf: ({ assetRef, facet }) => [assetRef, facet],
  // A stored record keeps its facet as it is, while an item goes through spellingOf first. Without
  // that, an item for "hat" would get another key than the record "Hat" and miss it.
  keyOfItem: (settling, { assetRef, facet }) => [assetRef, spellingOf(settling, assetRef, facet)],
  recordAfter(settling, item, before, label) {
    const { connection, projectId } = settling
    const asset = findProjectAsset(connection, projectId, item.assetRef)
    // An event that this settlement has retracted counts as gone, even if the project lookup still
    // finds it.
    if (!asset || settling.retractedEvents.has(asset.id))
      throw refuseUnknownAsset(settling, item.assetRef, label)
    const facet = spellingOf(settling, asset.id, item.facet)
    // An item may leave its action out when there is a record before it; with neither of them this
    // line throws.
    const action = item.action ?? before!.action
    const refuse = (chinese: string, english: string) =>
      refuseItem(settling, 'invalid_state_fields', label, chinese, english)
    if (action === 'clear') {
      if (item.value)
        throw refuse(
          'action="clear" 不带 value——它表示这个 facet 自此不再成立。要改成别的值请用 action="set"。',
          'action "clear" takes no value: it says that this state holds no longer. For another value use action "set".',
        )
      if (!facetEverSet(connection, projectId, asset.id, facet))
        throw refuse(
          `${asset.name} 从来没有被记录过「${facet}」这个状态，无从 clear。请核对 facet 的写法（prepare 返回的 facetVocabulary 是本作品已在用的写法）。`,
          `${asset.name} never had a state "${facet}", so there is nothing to clear. See how it is spelled in the facetVocabulary of the last prepare.`,
        )
    }
    // Omitted and empty differ here: with "red" before, an omitted value stays "red", but ""
    // passes the ?? and a set is refused below. Turning a cleared record into a set needs a new
    // value too, since its old one is null.
    const value = action === 'clear' ? null : (item.value ?? before?.value ?? null)
    if (action === 'set' && !value)
      throw refuse(
        'action="set" 必须带 value（这个 facet 此后的持久值）。要表达「不再成立」请用 action="clear"。',
        'action "set" needs a value, what is so from now on. For a state that holds no longer use action "clear".',
      )
    const supportingQuote = given(item.supportingQuote, before?.supportingQuote)
    return { assetRef: asset.id, assetName: asset.name, facet, action, value, supportingQuote }
  },
  save({ connection, projectId, chapter: { chapterId }, env }, { assetRef, ...state }) {
    recordStateDelta(connection, projectId, { assetId: assetRef, ...state, sourceChapterId: chapterId }, env)
  },
  // The facet must come in its stored spelling, because the query compares it exactly.
  retract({ connection, projectId, chapter: { chapterId }, env }, { assetRef, facet }) {
    // Gone already when it told of an event that was retracted just before.
    const id = statement(
      connection,
      `SELECT id FROM visible_asset_state_deltas
       WHERE project_id = ? AND source_chapter_id = ? AND asset_id = ? AND facet = ? AND deleted_at IS NULL`,
    )
      .pluck()
      .get(projectId, chapterId, assetRef, facet) as string | undefined
    if (id) retractStateDelta(connection, projectId, id, env)
  },
  labelOf: ({ nameOf }, { assetRef, assetName: name, facet }) =>
    `${nameOf('asset', assetRef, name)}·${facet}`,
  // A state goes along with the event it is about when that event is retracted.
  goesAnyway: ({ retractedEvents }, { assetRef }) => retractedEvents.has(assetRef),
  words: {
    noun: ['状态', 'states'],
    code: 'state',
    retractHint: ['本章其实没有发生这个变化', 'this chapter never changed it'],
    twice(settling, [assetRef, facet]) {
      const name = assetName(settling, assetRef!)
      return [
        `${name} 的「${facet}」在本次 changeset 里出现了多次。一章对同一个 facet 只能有一条表态。`,
        `"${facet}" of ${name} stands in this changeset more than once. A chapter has one record for each state.`,
      ]
    },
    exists: (_settling, { assetName: name, facet }) => [
      `本章已经记过 ${name} 的「${facet}」。要改它请用 disposition="revise"，不要 create 第二条。`,
      `The chapter has a record of "${facet}" of ${name}. Change it with disposition "revise"; don't create a second one.`,
    ],
  },
  missing(settling, [assetRef, facet], label) {
    const { connection, projectId } = settling
    // The left join keeps a record whose chapter is null or deleted, with a null order. So no row
    // means that no record stands at all, while a null order means one without a present chapter.
    // Of records from chapters 3 and 7 and one without a chapter, NULLS LAST gives 7.
    const elsewhere = statement(
      connection,
      `SELECT chapters.order_index AS orderIndex FROM visible_asset_state_deltas deltas
       LEFT JOIN chapters ON chapters.id = deltas.source_chapter_id AND chapters.deleted_at IS NULL
       WHERE deltas.project_id = ? AND deltas.asset_id = ? AND deltas.facet = ? AND deltas.deleted_at IS NULL
       ORDER BY chapters.order_index DESC NULLS LAST LIMIT 1`,
    ).get(projectId, assetRef, facet) as { orderIndex: number | null } | undefined
    if (!elsewhere)
      return refuseItem(
        settling,
        'unknown_state_record',
        label,
        `本作品没有记录过这条状态（${facet}）。要新增请用 disposition="create"；不要凭空 keep/revise/retract 一条不存在的记录。`,
        `The novel has no record of this state (${facet}). For a new one use disposition "create"; keep, revise and retract need a record that exists.`,
      )
    const [chinese, english] = ofOtherChapter(settling, elsewhere.orderIndex)
    return refuseItem(
      settling,
      'cross_chapter_state_record',
      label,
      `这条状态${chinese}`,
      `This state ${english}`,
    )
  },
}

function refuseUnknownAsset(settling: Settling, id: string, label: string) {
  const name = settling.nameOf('asset', id, assetName(settling, id))
  return refuseItem(
    settling,
    'unknown_state_asset_ref',
    label,
    `资产 ${name} 在本作品中不存在或已删除。先用 list_assets 确认 id，或先建档再落账。`,
    `The novel has no asset ${name}, or no longer. Take its ref from list_assets, or create it first.`,
  )
}

/** A state keeps the spelling that it has for the asset: capitals and width don't make another one of it. */
function spellingOf({ connection, projectId, chapter }: Settling, assetId: string, facet: string): string {
  // An exact match wins, first in the prepared chapter, which spares the query, then among the
  // project's records. Were the loose comparison first, "hat" could turn into "Hat" although both
  // are stored. A facet that matches nothing is new and stays as given.
  if (chapter.states.some((known) => known.assetRef === assetId && known.facet === facet)) return facet
  const known = statement(
    connection,
    `SELECT DISTINCT facet FROM visible_asset_state_deltas
     WHERE project_id = ? AND asset_id = ? AND deleted_at IS NULL`,
  )
    .pluck()
    .all(projectId, assetId) as string[]
  if (known.includes(facet)) return facet
  const wanted = comparableName(facet)
  return known.find((other) => comparableName(other) === wanted) ?? facet
}
