/*
 * Connects the requests for lint settings and for the writing lexicon to the functions that do the
 * work. Each handler pairs a zod schema for its input with a read or a write on the database, and
 * adds no rules of its own beyond the shape and length of that input.
 */
import { z } from 'zod'
import { CUSTOM_BANNED_WORD_LENGTH } from '../../../shared/preferences/index.ts'
import { answer, noInput } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { buildLintConfigSnapshot } from './config-snapshot.ts'
import {
  addUserNegativeWord,
  listNegativeWords,
  removeUserNegativeWord,
  setSeedWordEnabled,
} from './writing-lexicon.ts'

export function registerTextLintHandlers(getDatabase: DatabaseAccessor): void {
  const { read } = accessTo(getDatabase)
  // Null is accepted for prose that belongs to no novel; the key itself must be present.
  answer('lintGetConfigSnapshot', z.object({ projectId: z.string().max(200).nullable() }), (input) =>
    read((db) => buildLintConfigSnapshot(db, input)),
  )
}

/**
 * Shared by adding, removing and switching, so a word short enough to be added can also be
 * removed. Only the length is bounded: an empty string passes.
 */
const word = z.string().max(CUSTOM_BANNED_WORD_LENGTH)

export function registerWritingLexiconHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  answer('writingLexiconList', noInput, () => read(listNegativeWords))
  answer('writingLexiconAddUserWord', z.object({ word }), (input) =>
    write((db) => addUserNegativeWord(db, input.word)),
  )
  answer('writingLexiconRemoveUserWord', z.object({ word }), (input) =>
    write((db) => removeUserNegativeWord(db, input.word)),
  )
  answer('writingLexiconSetSeedEnabled', z.object({ word, enabled: z.boolean() }), (input) =>
    write((db) => setSeedWordEnabled(db, input.word, input.enabled)),
  )
}
