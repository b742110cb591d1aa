/*
 * Japanese labels for work from earlier in a conversation, marking drafts, replaced or outdated
 * records, and content added at the time.
 */
import type { earlier as source } from '../zh-CN/earlier.ts'

/**
 * `linked` and `notFound` put the number after a colon, so 2 reads as 関連付け：2件 and no plural form
 * is needed.
 */
export const earlier = {
  'ai.assistant.earlier.drafted': '下書きのみ',
  'ai.assistant.earlier.discarded': '下書きを破棄',
  'ai.assistant.earlier.tooLong': '長すぎました。',
  'ai.assistant.earlier.hidden': '本の後の方で語られます',
  'ai.assistant.earlier.replacedBy': '書き直し後',
  'ai.assistant.earlier.stale': '古い記録',
  'ai.assistant.earlier.superseded': '置き換え済み',
  'ai.assistant.earlier.unlinkedEvents': '誰も関わらない出来事',
  'ai.assistant.earlier.linked': '関連付け：{count}件',
  'ai.assistant.earlier.notFound': '見つからない：{count}件',
  'ai.assistant.earlier.continued': '作業を続行',
  'ai.assistant.earlier.above': '会話のもっと前にあります。そこまでさかのぼると、ここに表示されます。',
  'ai.assistant.earlier.made': 'そのとき追加した内容',
} satisfies Record<keyof typeof source, string>
