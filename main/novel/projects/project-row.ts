/*
 * Turns a stored row of a novel into the record that the rest of the program works with. Empty
 * columns get defaults, and columns with a fixed set of values pass through lookups that return a
 * member of that set or a fallback. The counts in stats are not in the row, so the caller supplies
 * them.
 */
import { sanitizeBannedLexiconConfig } from '../../../shared/lint/index.ts'
import {
  type BannedLexiconConfig,
  CUSTOM_GENRE,
  PROJECT_GENRES,
  PROJECT_LANGUAGES,
  PROJECT_STATUSES,
  type ProjectGenre,
  type ProjectLanguage,
  type ProjectRecord,
  type ProjectStats,
  type ProjectStatus,
  SUBMISSION_PLATFORMS,
  type SubmissionPlatform,
} from '../../../shared/novel/index.ts'

export interface ProjectRow {
  id: string
  title: string
  description: string | null
  genre: string | null
  language: string | null
  status: string | null
  cover_url: string | null
  estimated_word_count: number | null
  submission_platform: string | null
  banned_lexicon_config: string | null
  created_at: number
  updated_at: number
  last_opened_at: number | null
}

/**
 * The cover and the time of last opening stay null when empty, so that a novel never opened can be
 * told from one that was. A missing word goal becomes 0.
 */
export function projectFromRow(row: ProjectRow, stats: ProjectStats): ProjectRecord {
  return {
    id: row.id,
    title: row.title,
    description: row.description ?? '',
    genre: toProjectGenre(row.genre),
    language: toProjectLanguage(row.language),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    stats,
    status: toProjectStatus(row.status),
    coverUrl: row.cover_url,
    estimatedWordCount: row.estimated_word_count ?? 0,
    submissionPlatform: toSubmissionPlatform(row.submission_platform),
    bannedLexiconConfig: bannedLexiconConfigFromRow(row.banned_lexicon_config),
    lastOpenedAt: row.last_opened_at,
  }
}

// Rows may come from a newer program or an older one: what this one does not know reads as the default.

export function toProjectGenre(value: string | null | undefined): ProjectGenre {
  return PROJECT_GENRES.find((known) => known === value) ?? CUSTOM_GENRE
}

export function toProjectLanguage(value: string | null | undefined): ProjectLanguage {
  // The first language of the list is the default, so a new order there changes how rows without a
  // known language read. At present 'xx' gives 'zh-CN'.
  return PROJECT_LANGUAGES.find((known) => known === value) ?? PROJECT_LANGUAGES[0]
}

export function toProjectStatus(value: string | null | undefined): ProjectStatus {
  return PROJECT_STATUSES.find((known) => known === value) ?? 'writing'
}

export function toSubmissionPlatform(value: string | null | undefined): SubmissionPlatform | null {
  // An unknown platform cannot be told from none chosen: both give null.
  return SUBMISSION_PLATFORMS.find((known) => known === value) ?? null
}

function bannedLexiconConfigFromRow(text: string | null): BannedLexiconConfig | null {
  const { config } = sanitizeBannedLexiconConfig(text)
  // Without overrides the mode alone does not count, so {"mode":"custom","overrides":[]} gives
  // null, just as an empty column is meant to.
  return Object.keys(config.overrides).length > 0 ? config : null
}
