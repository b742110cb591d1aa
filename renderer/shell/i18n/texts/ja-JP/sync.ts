/*
 * Japanese texts for cloud sync: progress, failures, the suggestion to turn sync on, fetching
 * works back, and pending cloud deletions. The keys are flat strings, not a tree: sync.restore is
 * itself a label while sync.restore.about and others extend it, so nesting them by dots would make
 * one name both a text and a group. The zh-CN type holds the key set steady.
 */
import type { sync as source } from '../zh-CN/sync.ts'

/**
 * Failure texts differ in what they promise. Those for resource-limit, timeout, cancelled, network
 * and unknown say that sync retries by itself; permission asks the user to sign in again, and
 * newer-version asks for an app update. The storage, metadata, document, history and payload
 * limits instead say that the work is kept on this computer. Keep a text in step with the handling
 * of its failure, or it will promise a retry that does not come. In the restore result, {chapters}
 * counts checked chapters and {rows} counts new or changed items.
 */
export const sync = {
  'sync.collapse': 'たたむ',
  'sync.feedback.preparing': '最初の同期を準備しています。そのまま書き続けられます。',
  'sync.feedback.recovered': '続きを同期しています。',
  'sync.feedback.complete': 'すべて同期済みです。',
  'sync.feedback.recoveredComplete': 'これですべて同期できました。',
  'sync.health.failure.storage-limit':
    'クラウドの容量がいっぱいです。新しく書いた文章は未同期で、このコンピューターに保存されています。',
  'sync.feedback.pictureWithoutRoom': 'クラウドの容量がいっぱいで、画像はまだ同期できません。',
  'sync.health.failure.metadata-limit':
    'クラウドにこれ以上項目を保存できません。新しい項目は未同期で、このコンピューターに保存されています。',
  'sync.health.failure.document-limit':
    'クラウドにこれ以上章を保存できません。新しい章は未同期で、このコンピューターに保存されています。',
  'sync.health.failure.history-limit':
    'クラウドの履歴がいっぱいです。新しく書いた文章は未同期で、このコンピューターに保存されています。',
  'sync.health.failure.payload-limit':
    '長すぎて同期できない項目が一つあります。このコンピューターに保存されています。',
  'sync.health.failure.resource-limit': 'クラウドが混み合っています。自動でやり直します。',
  'sync.health.failure.timeout': 'クラウドから応答がありません。自動でやり直します。',
  'sync.health.failure.fence':
    'クラウドが整理中のため、いまは同期できません。文章はこのコンピューターに保存されています。',
  'sync.health.failure.cancelled': '同期が中断されました。自動でやり直します。',
  'sync.health.failure.network': 'クラウドに接続できません。自動でやり直します。',
  'sync.health.failure.invalid':
    'クラウドが受け付けない項目が一つあります。このコンピューターに保存されています。',
  'sync.health.failure.conflict': '二台のコンピューターで違う変更をしたところがあります。',
  'sync.health.failure.permission':
    'クラウドがこのアカウントを受け付けません。サインアウトして、もう一度サインインしてください。',
  'sync.health.failure.newer-version':
    '別のコンピューターで、新しいバージョンを使って書かれた章があります。このアプリを更新すると同期が再開します。書いた文章はこのコンピューターに保存されています。',
  'sync.health.failure.unknown':
    'クラウド同期に問題が起きました。自動でやり直します。文章はこのコンピューターに保存されています。',
  'dashboard.cloudSyncNudge.title': '別のコンピューターで続きを書く',
  'dashboard.cloudSyncNudge.body':
    'クラウド同期をオンにすると、本棚の作品がアカウントに保存されます。ほかの場所でサインインすれば、中断した文から書き続けられます。',
  'dashboard.cloudSyncNudge.cloudTitle': 'クラウドにあなたの作品が{count}作あります',
  'dashboard.cloudSyncNudge.cloudBody': 'クラウド同期をオンにすると、ここで続きを書けます。',
  'dashboard.cloudSyncNudge.enable': 'クラウド同期をオンにする',
  'dashboard.cloudSyncNudge.enabling': 'オンにしています…',
  'dashboard.cloudSyncNudge.dismiss': '今後表示しない',
  'dashboard.cloudSyncNudge.failedBody':
    'クラウド同期をオンにできませんでした。作品はこのコンピューターにあります。',
  'dashboard.cloudSyncNudge.retry': 'もう一度試す',
  'dashboard.cloudSyncNudge.enabledBody':
    'クラウド同期はオンです。別のコンピューターでサインインすれば、続きを書けます。',
  'dashboard.cloudSyncNudge.mismatchTitle': 'このコンピューターの作品は別のアカウントのものです',
  'dashboard.cloudSyncNudge.mismatchBody': '同期するには、元のアカウントでサインインしてください。',
  'sync.health.failure.picture': '同期できなかった画像があります。このコンピューターに保存されています。',
  'sync.health.working': '同期しています…',
  'sync.health.rest': 'ほかはすべて同期済みです。',
  'sync.health.storage': 'クラウドの容量',
  'sync.restore': 'クラウドから作品を取り戻す',
  'sync.restore.about': 'このコンピューターに取り込みます。何も送信しません。',
  'sync.restore.action': '取り戻す',
  'sync.restore.done':
    'アカウントにある作品は、すべてこのコンピューターにあります。確認した章：{chapters}、新しい項目と変わった項目：{rows}。',
  'sync.restore.partly': '{count}章の本文を取得できませんでした。もう一度お試しください。',
  'sync.restore.failed': 'クラウドから作品を取り戻せませんでした。もう一度お試しください。',
  'sync.cleanup.title': 'クラウドでまだ削除されていないもの',
  'sync.cleanup.queued': '待機中',
  'sync.cleanup.underway': '削除中',
  'sync.look': '見る',
} satisfies Record<keyof typeof source, string>
