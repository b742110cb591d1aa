import { createHash } from 'node:crypto'
import {
  type ChapterDetail,
  type ChapterSummary,
  type ContinuitySyncState,
  POV_TYPES,
} from '../../../shared/novel/index.ts'

/** What a list of chapters shows: everything but their texts. */
export const SUMMARY_COLUMNS = `
  id, project_id, title, order_index, word_count, volume_id, outline_summary, estimated_word_count,
  continuity_synced, continuity_content_hash, created_at, updated_at, pov_type, pov_asset_id`

export interface SummaryRow {
  id: string
  project_id: string
  title: string
  order_index: number
  word_count: number | null
  volume_id: string
  outline_summary: string | null
  estimated_word_count: number | null
  continuity_synced: number | null
  continuity_content_hash: string | null
  created_at: number
  updated_at: number
  pov_type: string | null
  pov_asset_id: string | null
}

export interface DetailRow extends SummaryRow {
  content: string | null
  plain_text: string | null
  /** Null as long as the text has yet to come from another computer. */
  text_hash: string | null
  author_note: string | null
  version: number
}

export function summaryFromRow(row: SummaryRow): ChapterSummary {
  return {
    id: row.id,
    projectId: row.project_id,
    title: row.title,
    orderIndex: row.order_index,
    wordCount: row.word_count ?? 0,
    volumeId: row.volume_id,
    outlineSummary: row.outline_summary ?? '',
    estimatedWordCount: row.estimated_word_count ?? 0,
    isSynced: row.continuity_synced === 1,
    syncedContentHash: row.continuity_content_hash,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    povType: POV_TYPES.find((known) => known === row.pov_type) ?? 'unset',
    povAssetId: row.pov_asset_id,
  }
}

export function detailFromRow(row: DetailRow, emptyContent: string): ChapterDetail {
  return {
    ...summaryFromRow(row),
    content: row.content || emptyContent,
    plainText: row.plain_text ?? '',
    authorNote: row.author_note ?? '',
    syncState: continuitySyncState(row),
    version: row.version,
  }
}

/** Derived at every read, so that an edit after the settlement shows without anybody writing it down. */
export function continuitySyncState(
  row: Pick<DetailRow, 'continuity_content_hash' | 'text_hash'>,
): ContinuitySyncState {
  if (!row.continuity_content_hash) return 'never_synced'
  const isAsSettled = row.text_hash === null || row.text_hash === row.continuity_content_hash
  return isAsSettled ? 'synced' : 'drifted'
}

/** Marks the text from which a chapter was settled or reviewed; white space around it does not count. */
export function hashChapterContent(plainText: string | null | undefined): string {
  return createHash('sha256')
    .update((plainText ?? '').trim())
    .digest('hex')
    .slice(0, 16)
}

/** The hash of a chapter without text. */
export const NO_TEXT = hashChapterContent('')

/** For `WHERE`: chapters with words. Nobody has counted those that are still on their way from another computer. */
export const MAY_HOLD_WORDS = '(word_count > 0 OR text_hash IS NULL)'
