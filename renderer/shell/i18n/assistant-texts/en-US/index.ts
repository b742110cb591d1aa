/*
 * Merges four text tables into one; later spreads win on equal keys.
 */
import { tools } from './tools.ts'
import { pane } from './pane.ts'
import { transcript } from './transcript.ts'
import { composer } from './composer.ts'

export default { ...tools, ...pane, ...transcript, ...composer }
