/*
 * Japanese wording for having alternative versions of a chapter written and taking one of them. A
 * version is called 案 throughout, from the entry label to the refusals, so a new text should use
 * the same word.
 */
import type { versions as source } from '../zh-CN/versions.ts'

/**
 * For `anchor_context_expired` no alternative can be made, as the context of the original writing
 * is gone. `baseline_drifted` and `candidate_expired` can be overcome by having the text written
 * again.
 */
export const versions = {
  'ai.assistant.fork.entry': '別案を見る',
  'ai.assistant.fork.title': '別案',
  'ai.assistant.fork.count': '全部で何案',
  'ai.assistant.fork.entryHint': 'すでに書いてある案も含みます。',
  'ai.assistant.fork.tryOtherModels': 'ほかのモデルにも書かせる',
  'ai.assistant.fork.start': '書き始める',
  'ai.assistant.fork.noWrite': 'モデルは本文を書きませんでした。',
  'ai.assistant.fork.landed': 'この案を選びました。',
  'ai.assistant.fork.refused.anchor_not_found': 'この変更はもうありません。',
  'ai.assistant.fork.refused.anchor_not_a_prose_write':
    '別案を見られるのは、アシスタントが書いた章だけです。',
  'ai.assistant.fork.refused.anchor_already_settled': 'この変更はすでに処理されています。',
  'ai.assistant.fork.refused.anchor_context_expired':
    'この章を書いたときの文脈が残っていないため、別案を作れません。',
  'ai.assistant.fork.refused.anchor_protocol_unsupported':
    'このモデルのインターフェースでは、まだ別案を作れません。',
  'ai.assistant.fork.refused.baseline_drifted':
    '本文が変更されています。最新の本文をもとに、もう一度書かせてください。',
  'ai.assistant.fork.refused.no_usable_model': '先にモデルの提供元とAPIキーを設定してください。',
  'ai.assistant.fork.refused.candidate_expired': 'この案はもうありません。もう一度書かせてください。',
  'ai.assistant.fork.refused.write_failed': '保存できませんでした。しばらくしてからもう一度お試しください。',
} satisfies Record<keyof typeof source, string>
