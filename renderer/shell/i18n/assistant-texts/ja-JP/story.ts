/*
 * Japanese texts for the assistant's story records: looking at a scene or a character's knowledge,
 * drafting and reviewing an update, and listing what is recorded.
 */
import type { story as source } from '../zh-CN/story.ts'

/**
 * Numbers such as {count} stand after a colon or before a counter, so one wording fits every
 * amount. `due` takes the chapter's {order}: 12 gives 第12章まで.
 */
export const story = {
  'ai.assistant.story.scene': '{title}の始まり',
  'ai.assistant.story.knows': '{title}が知っていること',
  'ai.assistant.story.checked': '{title}の文章をチェック',
  'ai.assistant.story.review': '{title}の物語の記録を確認',
  'ai.assistant.story.toReview': '確認待ち：{count}',
  'ai.assistant.story.promisesOpened': '約束',
  'ai.assistant.story.draft': '物語の記録の更新を下書き',
  'ai.assistant.story.undecided': '未決定：{count}',
  'ai.assistant.story.nothing': 'まだ記録がありません。',
  'ai.assistant.story.more': 'ほか{count}件',
  'ai.assistant.story.promises': '回収予定の約束',
  'ai.assistant.story.due': '第{order}章まで',
  'ai.assistant.story.states': '状態',
  'ai.assistant.story.beliefs': '認識',
  'ai.assistant.story.events': '出来事',
  'ai.assistant.story.awareness': '認知',
  'ai.assistant.story.plotlines': 'ストーリーライン',
  'ai.assistant.story.aware': '知っている',
  'ai.assistant.story.unaware': '知らない',
} satisfies Record<keyof typeof source, string>
