/*
 * Keeps the words to avoid in two parts: a shipped list in code, for which the database holds only
 * what is switched off, and the author's own words, which are rows. Whoever changes either part
 * gets the whole lexicon back as it reads after the change, and a 'style' change is noted each
 * time.
 */
import type { WritingLexicon } from '../../../shared/lint/index.ts'
import { coversWord, normalizeAuthorWord, withAuthorWord } from '../../../shared/lint/words/author-words.ts'
import { type Connection, type Env, noteChange, statement, systemEnv } from '../../runtime/index.ts'

/** The words to avoid that are shipped. They are few, and seldom in good prose. */
const BUILTIN_NEGATIVE_WORDS = [
  '忽然',
  '突然',
  '顿时',
  '不由得',
  '下意识',
  '莫名',
  'suddenly',
  'all of a sudden',
  'somehow',
  'basically',
  "couldn't help but",
  'let out a breath',
  'sent shivers',
  'a testament to',
]

/**
 * A shipped word is on unless a row with disabled = 1 names it, so an empty table means that all
 * are on. A row for a word that is not shipped has no effect on the result.
 */
export function listNegativeWords(connection: Connection): WritingLexicon {
  const disabled = new Set(
    statement(connection, 'SELECT word FROM negative_word_seed_overrides WHERE disabled = 1').pluck().all(),
  )
  const userWords = statement(
    connection,
    'SELECT word FROM negative_word_user_entries ORDER BY created_at, rowid',
  )
    .pluck()
    .all() as string[]
  return { seeds: BUILTIN_NEGATIVE_WORDS.map((word) => ({ word, enabled: !disabled.has(word) })), userWords }
}

/** What counts in the prose: the shipped words that are on, and the author's own. */
export function listWordsToAvoid(connection: Connection): string[] {
  const { seeds, userWords } = listNegativeWords(connection)
  return [...seeds.flatMap(({ word, enabled }) => (enabled ? word : [])), ...userWords]
}

/**
 * On is the absence of a row, so switching on deletes and switching off writes. A blank word that
 * is switched off stores nothing.
 */
export function setSeedWordEnabled(
  connection: Connection,
  givenWord: string,
  isEnabled: boolean,
  env: Env = systemEnv,
): WritingLexicon {
  const word = givenWord.trim()
  if (isEnabled) {
    statement(connection, 'DELETE FROM negative_word_seed_overrides WHERE word = ?').run(word)
  } else if (word) {
    statement(
      connection,
      'INSERT OR REPLACE INTO negative_word_seed_overrides (word, disabled, updated_at) VALUES (?, 1, ?)',
    ).run(word, env.now())
  }
  return changed(connection)
}

/** A word is listed once; one that is shipped is switched on again. */
export function addUserNegativeWord(
  connection: Connection,
  givenWord: string,
  env: Env = systemEnv,
): WritingLexicon {
  const word = normalizeAuthorWord(givenWord)
  const shipped = BUILTIN_NEGATIVE_WORDS.find((known) => coversWord(known, word))
  if (shipped) return setSeedWordEnabled(connection, shipped, true, env)
  const { userWords } = listNegativeWords(connection)
  // withAuthorWord decides what the list becomes, and the rows are then brought into line with it:
  // those that it no longer holds are deleted, and the word is inserted only if it is in the new
  // list and was not in the old one. A word that is empty after normalizing changes no row.
  const words = word ? withAuthorWord(userWords, word) : userWords
  for (const replaced of userWords.filter((listed) => !words.includes(listed)))
    statement(connection, 'DELETE FROM negative_word_user_entries WHERE word = ?').run(replaced)
  if (words.includes(word) && !userWords.includes(word))
    statement(connection, 'INSERT INTO negative_word_user_entries (word, created_at) VALUES (?, ?)').run(
      word,
      env.now(),
    )
  return changed(connection)
}

/**
 * The word is compared as it is given, so it has to be passed as the lexicon lists it. If no row
 * matches, the change is noted all the same.
 */
export function removeUserNegativeWord(connection: Connection, word: string): WritingLexicon {
  statement(connection, 'DELETE FROM negative_word_user_entries WHERE word = ?').run(word)
  return changed(connection)
}

function changed(connection: Connection): WritingLexicon {
  noteChange(connection, null, 'style')
  return listNegativeWords(connection)
}
