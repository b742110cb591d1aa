/*
 * Settles what characters hold of claims in a chapter: one stance for each pair of character and
 * claim. An item names a claim by its ref or, in a creation, by new words; claimIdOf turns either
 * into an id, so the key is known before the claim is stored. recordAfter then checks the
 * character and the claim and fills in what a revision leaves out. save stores a claim that isn't
 * there yet and records the stance on it. requireCharacter serves the awareness group as well.
 */
import { normalizeClaimText } from '../../../novel/index.ts'
import { statement } from '../../../runtime/index.ts'
import { claimId, stanceChangeId } from '../../facts/index.ts'
import { getClaim, recordClaimStance, retractClaimStance, upsertClaim } from '../../ledger/index.ts'
import { findProjectCharacter } from '../../membership.ts'
import type { ChangesetItem } from '../changeset.ts'
import type { ChapterKnowledge } from '../preparation.ts'
import { refuseItem } from '../refusals.ts'
import { assetName, given, ofOtherChapter, type RecordGroup, type Settling } from './group.ts'

type KnowledgeItem = ChangesetItem<'knowledge'>

/** Who holds what for true, false or possible from this chapter on. */
export const knowledgeGroup: RecordGroup<KnowledgeItem, ChapterKnowledge> = {
  section: 'knowledge',
  keyOf: ({ characterRef, claimRef }) => [characterRef, claimRef],
  // Two newClaims that normalize to the same text get the same id, and so the second one is
  // refused as a duplicate even when the wording differs.
  keyOfItem: (settling, item, label) => [item.characterRef, claimIdOf(settling, item, label)],
  // Works out the claim id a second time, as resolveGroup passes on the item but not its key. Both
  // calls must agree, or the record would be saved under another claim than the one checked for
  // duplicates.
  recordAfter(settling, item, before, label) {
    const { connection, projectId, nameOf } = settling
    const character = requireCharacter(settling, item.characterRef, 'unknown_knowledge_character_ref', label)
    const claimRef = claimIdOf(settling, item, label)
    const claim = getClaim(connection, projectId, claimRef)
    // New words count only in a creation. For a revision this stays undefined, so its claimRef has
    // to lead to a stored claim.
    const newClaim = item.disposition === 'create' ? item.newClaim : undefined
    // A claim that isn't stored is no error when newClaim brings its words; a claimRef that leads
    // nowhere is.
    if (!claim && !newClaim)
      throw refuseItem(
        settling,
        'unknown_claim_ref',
        label,
        `命题 ${nameOf('claim', claimRef, '')} 在本作品中不存在。prepare 的 visibleClaims 列出了可复用的命题；第一次出现的命题请用 newClaim。`,
        `The novel has no claim ${nameOf('claim', claimRef, '')}. The visibleClaims of the last prepare are those that you can name; write a new one as newClaim.`,
      )
    // The stored wording wins over the given one: a newClaim that normalizes to a claim already in
    // the novel joins it and shows its text. `stance` may be left out only where `before` can
    // supply it, in a revision.
    return {
      characterRef: character.id,
      characterName: character.name,
      claimRef,
      claimText: claim?.text ?? newClaim!,
      stance: item.stance ?? before!.stance,
      supportingQuote: given(item.supportingQuote, before?.supportingQuote),
    }
  },
  // The claim comes first, then the stance that refers to it. Creation and revision aren't told
  // apart here.
  save(
    { connection, projectId, chapter: { chapterId }, env },
    { characterRef, claimRef, claimText, ...change },
  ) {
    // The author may have reworded a claim: only a new one is looked for by its text.
    if (!getClaim(connection, projectId, claimRef)) upsertClaim(connection, projectId, claimText, env)
    const { stance, supportingQuote } = change
    // The stance points to the claimRef of the record, not to a result of upsertClaim. So
    // claimIdOf has to arrive at the very id under which upsertClaim stores the same words; change
    // how one of them normalizes and the other must follow.
    const about = { characterAssetId: characterRef, claimId: claimRef, sourceChapterId: chapterId }
    recordClaimStance(connection, projectId, { ...about, stance, supportingQuote }, env)
  },
  // Takes back the stance of this character in this chapter, by an id worked out from the three
  // parts. Nothing here asks for the claim to go, which other records may share.
  retract({ connection, projectId, chapter: { chapterId }, env }, { characterRef, claimRef }) {
    const id = stanceChangeId(connection, projectId, chapterId, characterRef, claimRef)
    retractClaimStance(connection, projectId, id, env)
  },
  labelOf: ({ nameOf }, { characterRef, characterName, claimText }) =>
    `${nameOf('asset', characterRef, characterName)}·${claimText}`,
  words: {
    noun: ['认知记录', 'records of what somebody believes'],
    code: 'knowledge',
    retractHint: ['本章其实没有发生这次认知变化', 'nobody changed their mind in this chapter'],
    // Only the key is known here, so both names are looked up; a claim that isn't stored has an
    // empty text.
    twice(settling, [characterRef, claimRef]) {
      const who = assetName(settling, characterRef!)
      const claim = getClaim(settling.connection, settling.projectId, claimRef!)?.text ?? ''
      return [
        `${who} 对「${claim}」在本次 changeset 里出现了多次。一章对同一个 (人物, 命题) 只能有一条表态；措辞不同但等价的命题会归一到同一条。`,
        `What ${who} thinks of "${claim}" stands in this changeset more than once. Say it once; claims that differ only in capitals or punctuation are one.`,
      ]
    },
    exists: (_settling, { characterName, claimText }) => [
      `本章已经记过 ${characterName} 对「${claimText}」的立场。要改它请用 disposition="revise"，不要 create 第二条。`,
      `The chapter has a record of what ${characterName} thinks of "${claimText}". Change it with disposition "revise"; don't create a second one.`,
    ],
  },
  missing(settling, [characterRef, claimRef], label) {
    // The left join keeps stances that have no living chapter, with a null order index, unlike the
    // query for awareness. NULLS LAST prefers a real chapter: from null and 4 the message names
    // chapter 4, and only when null is all there is does it speak of what holds from the start.
    const elsewhere = statement(
      settling.connection,
      `SELECT chapters.order_index AS orderIndex FROM visible_claim_stance_changes changes
       LEFT JOIN chapters ON chapters.id = changes.source_chapter_id AND chapters.deleted_at IS NULL
       WHERE changes.project_id = ? AND changes.character_asset_id = ? AND changes.claim_id = ?
         AND changes.deleted_at IS NULL
       ORDER BY chapters.order_index DESC NULLS LAST LIMIT 1`,
    ).get(settling.projectId, characterRef, claimRef) as { orderIndex: number | null } | undefined
    // Tests the row, not its orderIndex: a row with null is a record that exists.
    if (!elsewhere)
      return refuseItem(
        settling,
        'unknown_knowledge_record',
        label,
        '本作品没有记录过这个人物对该命题的立场。要新增请用 disposition="create"；不要 keep/revise/retract 一条不存在的记录。',
        'The novel has no record of what this character thinks of this claim. For a new one use disposition "create"; keep, revise and retract need a record that exists.',
      )
    const [chinese, english] = ofOtherChapter(settling, elsewhere.orderIndex)
    return refuseItem(
      settling,
      'cross_chapter_knowledge_record',
      label,
      `这条立场${chinese}`,
      `This record ${english}`,
    )
  },
}

/**
 * Finds the claim that an item speaks of, or refuses a creation that names none or names it twice.
 * The id alone doesn't prove that the claim is stored; recordAfter looks for it.
 */
function claimIdOf(settling: Settling, item: KnowledgeItem, label: string): string {
  const { connection, projectId } = settling
  // Taken as it stands: a ref that matches no record of the chapter ends in `missing`.
  if (item.disposition !== 'create') return item.claimRef
  const { claimRef, newClaim } = item
  const refuse = (chinese: string, english: string) =>
    refuseItem(settling, 'invalid_knowledge_fields', label, chinese, english)
  if (claimRef && newClaim)
    throw refuse(
      'claimRef 与 newClaim 只能给一个。命题内容就是它的身份——要换措辞请 retract 旧记录再用 newClaim 建新命题。',
      'Give claimRef or newClaim, not both. A claim is its words: to put it differently, retract the old record and write a newClaim.',
    )
  if (claimRef) return claimRef
  if (!newClaim)
    throw refuse(
      '要么给 claimRef（复用已有命题，prepare 的 visibleClaims 里有），要么给 newClaim（第一次出现的命题）。',
      'Give claimRef, one of the visibleClaims of the last prepare, or newClaim for a claim that is new.',
    )
  // The id comes from the normalized text, not the words as written, which is what lets different
  // spellings meet in one claim.
  const normalized = normalizeClaimText(newClaim)
  // Without this check, texts that normalize to nothing would all share one id and count as the
  // same claim.
  if (!normalized)
    throw refuse('newClaim 不能只有标点或空白。', 'newClaim needs words, not only punctuation or blanks.')
  return claimId(connection, projectId, normalized)
}

/**
 * Gives back the living character or throws, so callers can use its id and name without a check.
 * The caller chooses the code of the refusal; label says which item is at fault.
 */
export function requireCharacter(settling: Settling, id: string, code: string, label: string) {
  const character = findProjectCharacter(settling.connection, settling.projectId, id)
  if (character) return character
  // The asset may be deleted or of another type; its name is still looked up, so that the message
  // can say more than an id.
  const name = settling.nameOf('asset', id, assetName(settling, id))
  throw refuseItem(
    settling,
    code,
    label,
    `${name} 不是本作品中存活的人物资产。认知与知情只属于人物；先用 list_assets 确认 id。`,
    `${name} is no character of this novel. Only characters know and believe; take the ref from list_assets.`,
  )
}
