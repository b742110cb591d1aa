/*
 * Merges the pane, transcript and composer tables into one default export.
 */
import { pane } from './pane.ts'
import { transcript } from './transcript.ts'
import { composer } from './composer.ts'

/**
 * On equal keys, the later spread wins.
 */
export default { ...pane, ...transcript, ...composer }
