import type { DataKind } from '../../../shared/requests/index.ts'
import type { Language } from '../../../shared/text/index.ts'
import { loadChineseFaces, loadJapaneseFaces, loadKoreanFaces } from '../../kit/index.ts'
import { settleEditors } from '../account/editor-saves.ts'
import { quillVane } from '../quill-vane.ts'
import { loadRead, useRead } from './use-read.ts'

const KEY = 'homeSnapshot'
/** The first picture shows novels, whose language need not be that of the program. */
const FACES: Partial<Record<Language, () => Promise<unknown>>> = {
  'zh-CN': loadChineseFaces,
  'ja-JP': loadJapaneseFaces,
  'ko-KR': loadKoreanFaces,
}
const fetchSnapshot = async () => {
  await settleEditors()
  const snapshot = await quillVane.getHomeDashboardSnapshot()
  const languages = new Set(snapshot.projects.map(({ language }) => language))
  // In other faces it would still be their shelf.
  await Promise.allSettled([...languages].flatMap((language) => FACES[language]?.() ?? []))
  return snapshot
}

/** The author's novels and today's goal. One answer for the sidebar and the home page, of which each shows a part. */
export function useHomeSnapshot(shows: readonly DataKind[]) {
  return useRead(KEY, fetchSnapshot, { shows })
}

/** For whoever wants it to be there for the first picture. */
export const loadHomeSnapshot = (): Promise<void> => loadRead(KEY, fetchSnapshot)
