/*
 * Maps the names under which the model calls the story tools to their factories; the two lists go
 * in as they are, while the three steps of a settlement pass through `withNovel` together.
 */
import type { ToolFactories } from '../catalogue/tool.ts'
import { withNovel } from '../catalogue/with-novel.ts'
import { listAssetsTool } from './list-assets.ts'
import { listChaptersTool } from './list-chapters.ts'
import { prepareChapterSync } from './settlement/prepare.ts'
import { stageChapterStoryChange } from './settlement/stage.ts'
import { syncChapterStory } from './settlement/submit.ts'

export const storyTools: ToolFactories = {
  list_assets: listAssetsTool,
  list_chapters: listChaptersTool,
  ...withNovel({
    prepare_chapter_sync: prepareChapterSync,
    stage_chapter_story_change: stageChapterStoryChange,
    sync_chapter_story: syncChapterStory,
  }),
}
