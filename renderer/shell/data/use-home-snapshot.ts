import type { DataKind } from '../../../shared/requests/index.ts'
import { settleEditors } from '../account/editor-saves.ts'
import { quillVane } from '../quill-vane.ts'
import { loadRead, useRead } from './use-read.ts'

const KEY = 'homeSnapshot'
const fetchSnapshot = async () => {
  await settleEditors()
  return quillVane.getHomeDashboardSnapshot()
}

/** The author's novels and today's goal. One answer for the sidebar and the home page, of which each shows a part. */
export function useHomeSnapshot(shows: readonly DataKind[]) {
  return useRead(KEY, fetchSnapshot, { shows })
}

/** For whoever wants it to be there for the first picture. */
export const loadHomeSnapshot = (): Promise<void> => loadRead(KEY, fetchSnapshot)
