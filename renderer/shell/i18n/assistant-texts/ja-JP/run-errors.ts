/*
 * Explains in Japanese why an assistant run ended without a normal answer, and what the user can
 * do next. The causes range from model limits and provider refusals to connection trouble and a
 * full disk. Where written text or saved changes survive, the message says so, because the user
 * would otherwise think them lost.
 */
import type { runErrors as source } from '../zh-CN/run-errors.ts'

/**
 * `outputLimit` and `budgetExhausted` both tell the user to send 「続けて」, so that quoted word is
 * something to type. `contextTooLong` blames the conversation and can be cured by starting a new
 * one; `contextTooSmall` blames the model, so only another model helps. `quote` merely puts
 * Japanese brackets around {said}.
 */
export const runErrors = {
  'ai.assistant.runError.outputLimit':
    '回答がモデルの長さの上限に達しました。書かれた内容は残っています。「続けて」と送ると続きが書かれます。',
  'ai.assistant.runError.contentFiltered':
    'モデルプロバイダーが続きを差し止めました。書かれた内容は残っています。',
  'ai.assistant.runError.emptyAnswer':
    'モデルから回答がありませんでした。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.unusableAnswer':
    'モデルの回答は使えない内容でした。もう一度お試しいただくか、別のモデルを選んでください。',
  'ai.assistant.runError.answerBrokeOff':
    '回答が何度も途切れました。書かれた内容は残っています。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.quotaExhausted':
    'モデルプロバイダーの利用枠を使い切りました。チャージするか、設定で別のモデルを選んでください。',
  'ai.assistant.runError.contextTooLong':
    'この会話は選んだモデルには長すぎます。新しい会話を始めるか、コンテキストの長いモデルを選んでください。',
  'ai.assistant.runError.contextTooSmall':
    '選んだモデルのコンテキストは、アシスタントには短すぎます。コンテキストの長いモデルを選んでください。',
  'ai.assistant.runError.modelUnavailable':
    '選んだモデルを利用できません。設定でモデル名とアドレスを確認してください。',
  'ai.assistant.runError.schedulerExhausted':
    'サービスに空きがありません。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.serverBusy': 'サービスが混み合っています。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.providerUnavailable':
    'モデルプロバイダーに障害が起きています。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.unreachable':
    'モデルプロバイダーに接続できません。通信環境と設定のアドレスを確認してください。',
  'ai.assistant.runError.accessDenied':
    'モデルプロバイダーがこのリクエストを拒否しました。アカウントでこのモデルを使えるか確認してください。',
  'ai.assistant.runError.authenticationRequired':
    'モデルプロバイダーがAPIキーを受け付けません。設定で確認してください。',
  'ai.assistant.runError.invalidRequest': 'モデルプロバイダーがこのリクエストを処理できませんでした。',
  'ai.assistant.runError.budgetExhausted':
    '今回の作業量の上限に達しました。保存した変更は残っています。「続けて」と送ると続きに進みます。',
  'ai.assistant.runError.saveFailed':
    '回答をこのコンピューターに保存できませんでした。ディスクの空き容量を確認して、もう一度お試しください。',
  'ai.assistant.runError.questionUnanswered': '質問に対するAIアシスタントの回答が間に合いませんでした。',
  'ai.assistant.runError.requestFailed': 'リクエストに失敗しました。しばらくしてからもう一度お試しください。',
  'ai.assistant.runError.quote': '「{said}」',
} satisfies Record<keyof typeof source, string>
