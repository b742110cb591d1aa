import { settleEditors } from '../account/editor-saves.ts'
import { quillVane } from '../quill-vane.ts'
import { type ChangeSignal, loadRead, useRead } from './use-read.ts'

const KEY = 'homeSnapshot'
const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onMetadataApplied(listener)]
const fetchSnapshot = async () => {
  await settleEditors()
  return quillVane.getHomeDashboardSnapshot()
}

/** The author's novels and today's goal. One answer for the sidebar and the home page. */
export function useHomeSnapshot() {
  return useRead(KEY, fetchSnapshot, { refetchOn: CHANGES })
}

/** For whoever has changed it, or wants it to be there for the first picture. */
export const loadHomeSnapshot = (): Promise<void> => loadRead(KEY, fetchSnapshot)
