/*
 * Japanese labels for the sidebar and the window's back and forward controls, keyed like the zh-CN
 * table.
 */
import type { nav as source } from '../zh-CN/nav.ts'

/**
 * Two keys, nav.author and nav.localAuthor, share one wording here, yet both must stay because the
 * check asks for each source key.
 */
export const nav = {
  'nav.sidebar': 'メインナビゲーション',
  'nav.home': 'ホーム',
  'nav.aiAssistant': 'AIアシスタント',
  'nav.trash': 'ゴミ箱',
  'nav.settings': '設定',
  'nav.userGuide': '使い方ガイド',
  'nav.recentProjects': '最近の作品',
  'nav.author': '作者',
  'nav.localAuthor': '作者',
  'nav.localSandbox': 'このコンピューター',
  'nav.signedOut': 'サインインしていません',
  'nav.expandSidebar': 'サイドバーを表示',
  'nav.collapseSidebar': 'サイドバーを隠す',
  'nav.resizeSidebar': 'サイドバーの幅',
  'reference.window.navigation': 'ウィンドウの操作',
  'reference.window.back': '戻る',
  'reference.window.forward': '進む',
  'nav.account': 'アカウント',
} satisfies Record<keyof typeof source, string>
