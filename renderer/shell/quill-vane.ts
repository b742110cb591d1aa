import type { QuillVaneApi } from '../../bridge/api.ts'

/** The page's one way to the main process, put there by the bridge before any of our code runs. */
export const quillVane = (globalThis as unknown as { quillVane: QuillVaneApi }).quillVane
