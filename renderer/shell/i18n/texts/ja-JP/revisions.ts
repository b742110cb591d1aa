/*
 * Japanese texts for a chapter's saved versions: the list, the labels telling at which moment a
 * version was kept, the comparison with the current text, and the restore prompt. Keys from the
 * side panel, the revision view and the prose comparison share this one table, so a key's prefix
 * does not tell which section holds it.
 */
import type { revisions as source } from '../zh-CN/revisions.ts'

/**
 * The compare hint describes the styling in words: colour marks the earlier text, underline the
 * later. It has to change together with that styling.
 */
export const revisions = {
  'editor.sidePanel.history': '過去の保存版',
  'editor.sidePanel.revisionEmpty': 'この章にはまだ過去の保存版がありません。',
  'editor.sidePanel.revisionLoadFailed':
    '過去の保存版を読み込めませんでした。しばらくしてからもう一度お試しください。',
  'editor.sidePanel.viewDiff': '比較',
  'editor.sidePanel.restore': '復元',
  'product.sample.initialVersion': '最初の版',
  'editor.sidePanel.beforeAiContinue': '続きを書く前',
  'editor.sidePanel.beforeMultiChapterContinuation': '数章を書く前',
  'editor.sidePanel.beforeAssistant': 'アシスタントが書く前',
  'editor.sidePanel.duringAssistant': 'アシスタントの変更の途中',
  'editor.sidePanel.beforeRestore': '復元する前',
  'editor.revision.compareTitle': '現在の本文との比較',
  'editor.revision.compareHint': '色の付いた部分は前の文、下線は後から書いた文',
  'editor.revision.differences': '{count}段落に変更',
  'editor.revision.same': '現在の本文と同じ',
  'editor.revision.previousChange': '前の変更',
  'editor.revision.nextChange': '次の変更',
  'editor.revision.restoreNote':
    'タイトルとアウトラインもこの版に戻ります。現在の本文は過去の保存版に残ります。',
  'editor.revision.restoreButton': 'この版を復元',
  'editor.revision.restoreConfirm': 'この版を復元しますか？',
  'editor.revision.restoreFailed': 'この版を復元できませんでした。しばらくしてからもう一度お試しください。',
  'editor.proseDiff.title': '変更の比較',
  'editor.proseDiff.prose': '変更箇所に印を付けた本文',
  'editor.proseDiff.nearby': '変更箇所のみ',
  'editor.proseDiff.full': '全文を表示',
  'editor.proseDiff.hidden': '変更のない段落：{count}',
} satisfies Record<keyof typeof source, string>
