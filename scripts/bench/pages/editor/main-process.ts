/*
 * Answers the chapter editor's calls to the main process at once from memory: the document, the
 * settings of the text checks and the names of assets. The page puts a chapter into state before
 * it opens the editor, which receives it on connecting.
 */
import type { LintConfigSnapshot } from '../../../../shared/lint/index.ts'
import { standIn } from '../../stand-in.ts'

/**
 * An object, because a module can't assign to a binding that it imports, but can set a property of
 * it.
 */
export const state = { update: new Uint8Array() as Uint8Array }

const CHECKS: LintConfigSnapshot = {
  projectId: 'p',
  language: 'zh-CN',
  sensitivity: 'medium',
  genre: null,
  suppressions: { categories: [], terms: [] },
  bannedLexicon: {
    selection: { crime: { high: true } },
    mode: 'platform_default',
    platform: null,
    seedOnly: true,
  },
  customBannedWords: [],
  wordsToAvoid: ['忽然'],
  configHash: 'one',
}

standIn({
  onDataChanged: () => () => {},
  getLintConfigSnapshot: async () => CHECKS,
  // This name stands in every paragraph of the page's chapters, so each has something to mark.
  listAssetNames: async () => [{ id: 'a', type: 'character', names: ['许伯'] }],
  // Read at the time of the call, so each opening gets the chapter set last.
  connectChapterYjs: async () => ({ connectionToken: 'token', stateUpdate: state.update }),
  stageChapterYjsUpdate: async ({ clientUpdateId }) => ({ clientUpdateId }),
  commitChapterYjsUpdate: async () => ({ bodyRevision: 1, journaledAt: Date.now() }),
})
