/*
 * Collects the settings that prose is checked by into one snapshot and stamps it with a hash. App
 * preferences, the novel's own row, suppressions and the words to avoid are read through the same
 * connection, then the finished snapshot is hashed and the hash added to it. Equal hashes
 * therefore stand for settings that count as the same.
 */
import { createHash } from 'node:crypto'
import { isBannedLexiconSeedOnly } from '../../../shared/lint/engine/index.ts'
import {
  type LintConfigSnapshot,
  resolveBannedLexiconSelection,
  sanitizeBannedLexiconConfig,
} from '../../../shared/lint/index.ts'
import { normalizeCustomBannedWords } from '../../../shared/lint/words/author-words.ts'
import { readProjectLintRow } from '../../novel/index.ts'
import { type Connection, warnMetadata } from '../../runtime/index.ts'
import { getAppPreferences } from '../../shell/index.ts'
import { getSuppressionSnapshot } from '../style/index.ts'
import { listWordsToAvoid } from './writing-lexicon.ts'

/** Gathers what the prose of a novel is checked by, from one state of the database. */
export function buildLintConfigSnapshot(
  connection: Connection,
  input: { projectId: string | null },
): LintConfigSnapshot {
  // A blank id counts as none, so "  " gives the same snapshot as null.
  const givenId = input.projectId?.trim() || null
  const novel = givenId === null ? undefined : readProjectLintRow(connection, givenId)
  // An id without a row becomes null in the snapshot, and the novel's fields take their defaults
  // below; the suppressions are still looked up by the trimmed id.
  const projectId = novel ? givenId : null
  const { lintSensitivity: sensitivity, customBannedWords } = getAppPreferences(connection)
  const { config, degraded } = sanitizeBannedLexiconConfig(novel?.bannedLexiconConfig ?? null)
  // Settings that are only partly readable don't stop the check: the sanitized config is used and
  // a warning logged.
  if (degraded)
    warnMetadata('[review] Not all that a novel has set for platform words can be read', {
      ids: { projectId },
    })
  const snapshot = {
    projectId,
    language: novel?.language ?? 'zh-CN',
    sensitivity,
    genre: novel?.genre ?? null,
    suppressions: getSuppressionSnapshot(connection, givenId),
    bannedLexicon: {
      selection: resolveBannedLexiconSelection(config),
      mode: config.mode,
      platform: novel?.submissionPlatform ?? null,
      seedOnly: isBannedLexiconSeedOnly(),
    },
    customBannedWords: normalizeCustomBannedWords(customBannedWords),
    wordsToAvoid: listWordsToAvoid(connection),
  }
  return { ...snapshot, configHash: hashLintConfigSnapshot(snapshot) }
}

/** Two settings by which the same is found have one hash. */
export function hashLintConfigSnapshot(snapshot: Omit<LintConfigSnapshot, 'configHash'>): string {
  const { suppressions, bannedLexicon } = snapshot
  const { selection, mode, platform, seedOnly } = bannedLexicon
  // Values are told apart by position alone, so moving one changes every hash, and a new snapshot
  // field counts only once it is added here. Suppressions and categories are sorted because their
  // order decides nothing; the last two word lists keep the order they come in. A missing flag
  // equals false: {} and { high: false } both become false, false.
  const decisive = [
    snapshot.projectId,
    snapshot.language,
    snapshot.sensitivity,
    snapshot.genre,
    suppressions.categories.toSorted(),
    suppressions.terms.map(({ category, term }) => `${category}|${term}`).toSorted(),
    Object.entries(selection)
      .map(([category, { high = false, general = false }]) => [category, high, general])
      .toSorted(([one], [other]) => (one! < other! ? -1 : 1)),
    mode,
    platform,
    seedOnly,
    snapshot.customBannedWords,
    snapshot.wordsToAvoid,
  ]
  // Keeps 32 of the 64 hex digits, which is 128 bits.
  return createHash('sha256').update(JSON.stringify(decisive)).digest('hex').slice(0, 32)
}
