import { quillVane } from '../quill-vane.ts'
import { type ChangeSignal, useRead } from './use-read.ts'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onMetadataApplied(listener)]

/** The author's novels and today's goal. One answer for the sidebar and the home page. */
export function useHomeSnapshot() {
  return useRead('homeSnapshot', () => quillVane.getHomeDashboardSnapshot(), { refetchOn: CHANGES })
}
