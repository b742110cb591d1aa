import { normalizeClaimText } from '../../../novel/index.ts'
import { statement } from '../../../runtime/index.ts'
import { claimId, stanceChangeId } from '../../facts/index.ts'
import { getClaim, recordClaimStance, retractClaimStance, upsertClaim } from '../../ledger/index.ts'
import { findProjectCharacter } from '../../membership.ts'
import type { ChangesetItem } from '../changeset.ts'
import type { ChapterKnowledge } from '../preparation.ts'
import { syncRefusal } from '../refusals.ts'
import { assetName, given, ofOtherChapter, ownerOf, type RecordGroup, type Settling } from './group.ts'

type KnowledgeItem = ChangesetItem<'knowledge'>

/** Who holds what for true, false or possible from this chapter on. */
export const knowledgeGroup: RecordGroup<KnowledgeItem, ChapterKnowledge> = {
  section: 'knowledge',
  keyOf: ({ characterRef, claimRef }) => [characterRef, claimRef],
  keyOfItem: (settling, item, label) => [item.characterRef, claimIdOf(settling, item, label)],
  recordAfter(settling, item, before, label) {
    const { connection, projectId, nameOf } = settling
    const character = requireCharacter(settling, item.characterRef, 'unknown_knowledge_character_ref', label)
    const claimRef = claimIdOf(settling, item, label)
    const claim = getClaim(connection, projectId, claimRef)
    const newClaim = item.disposition === 'create' ? item.newClaim : undefined
    if (!claim && !newClaim)
      throw syncRefusal(
        'unknown_claim_ref',
        `${label}：命题 ${nameOf('claim', claimRef, '')} 在本作品中不存在。prepare 的 visibleClaims 列出了可复用的命题；第一次出现的命题请用 newClaim。`,
      )
    return {
      characterRef: character.id,
      characterName: character.name,
      claimRef,
      claimText: claim?.text ?? newClaim!,
      stance: item.stance ?? before!.stance,
      supportingQuote: given(item.supportingQuote, before?.supportingQuote),
    }
  },
  save(
    { connection, projectId, chapter: { chapterId }, env },
    { characterRef, claimRef, claimText, ...change },
  ) {
    // The author may have reworded a claim: only a new one is looked for by its text.
    if (!getClaim(connection, projectId, claimRef)) upsertClaim(connection, projectId, claimText, env)
    const { stance, supportingQuote } = change
    const about = { characterAssetId: characterRef, claimId: claimRef, sourceChapterId: chapterId }
    recordClaimStance(connection, projectId, { ...about, stance, supportingQuote }, env)
  },
  retract({ connection, projectId, chapter: { chapterId }, env }, { characterRef, claimRef }) {
    const id = stanceChangeId(connection, projectId, chapterId, characterRef, claimRef)
    retractClaimStance(connection, projectId, id, env)
  },
  labelOf: ({ nameOf }, { characterRef, characterName, claimText }) =>
    `${nameOf('asset', characterRef, characterName)}·${claimText}`,
  words: {
    noun: '认知记录',
    code: 'knowledge',
    retractHint: '本章其实没有发生这次认知变化',
    twice: (settling, [characterRef, claimRef]) =>
      `${assetName(settling, characterRef!)} 对「${getClaim(settling.connection, settling.projectId, claimRef!)?.text ?? ''}」在本次 changeset 里出现了多次。一章对同一个 (人物, 命题) 只能有一条表态；措辞不同但等价的命题会归一到同一条。`,
    exists: (_settling, { characterName, claimText }) =>
      `本章已经记过 ${characterName} 对「${claimText}」的立场。要改它请用 disposition="revise"，不要 create 第二条。`,
  },
  missing(settling, [characterRef, claimRef], label) {
    const elsewhere = statement(
      settling.connection,
      `SELECT chapters.order_index AS orderIndex FROM visible_claim_stance_changes changes
       LEFT JOIN chapters ON chapters.id = changes.source_chapter_id AND chapters.deleted_at IS NULL
       WHERE changes.project_id = ? AND changes.character_asset_id = ? AND changes.claim_id = ?
         AND changes.deleted_at IS NULL
       ORDER BY chapters.order_index DESC NULLS LAST LIMIT 1`,
    ).get(settling.projectId, characterRef, claimRef) as { orderIndex: number | null } | undefined
    return elsewhere
      ? syncRefusal(
          'cross_chapter_knowledge_record',
          `${label}：这条立场${ofOtherChapter(settling, ownerOf(elsewhere.orderIndex))}`,
        )
      : syncRefusal(
          'unknown_knowledge_record',
          `${label}：本作品没有记录过这个人物对该命题的立场。要新增请用 disposition="create"；不要 keep/revise/retract 一条不存在的记录。`,
        )
  },
}

function claimIdOf({ connection, projectId }: Settling, item: KnowledgeItem, label: string): string {
  if (item.disposition !== 'create') return item.claimRef
  const { claimRef, newClaim } = item
  const refuse = (message: string) => syncRefusal('invalid_knowledge_fields', `${label}：${message}`)
  if (claimRef && newClaim)
    throw refuse(
      'claimRef 与 newClaim 只能给一个。命题内容就是它的身份——要换措辞请 retract 旧记录再用 newClaim 建新命题。',
    )
  if (claimRef) return claimRef
  if (!newClaim)
    throw refuse(
      '要么给 claimRef（复用已有命题，prepare 的 visibleClaims 里有），要么给 newClaim（第一次出现的命题）。',
    )
  const normalized = normalizeClaimText(newClaim)
  if (!normalized) throw refuse('newClaim 不能只有标点或空白。')
  return claimId(connection, projectId, normalized)
}

export function requireCharacter(settling: Settling, id: string, code: string, label: string) {
  const character = findProjectCharacter(settling.connection, settling.projectId, id)
  if (character) return character
  const name = settling.nameOf('asset', id, assetName(settling, id))
  throw syncRefusal(
    code,
    `${label}：${name} 不是本作品中存活的人物资产。认知与知情只属于人物；先用 list_assets 确认 id。`,
  )
}
