/*
 * Korean labels for the sidebar and window navigation, with keys checked against the zh-CN table.
 */
import type { nav as source } from '../zh-CN/nav.ts'

/**
 * The account labels nav.author and nav.localAuthor read the same, but remain separate keys that
 * the check requires.
 */
export const nav = {
  'nav.sidebar': '주 메뉴',
  'nav.home': '홈',
  'nav.aiAssistant': 'AI 도우미',
  'nav.trash': '휴지통',
  'nav.settings': '설정',
  'nav.userGuide': '사용자 가이드',
  'nav.recentProjects': '최근 작품',
  'nav.author': '작가',
  'nav.localAuthor': '작가',
  'nav.localSandbox': '이 컴퓨터',
  'nav.signedOut': '로그인하지 않음',
  'nav.expandSidebar': '사이드바 펼치기',
  'nav.collapseSidebar': '사이드바 접기',
  'nav.resizeSidebar': '사이드바 너비',
  'reference.window.navigation': '앞뒤로 이동',
  'reference.window.back': '뒤로',
  'reference.window.forward': '앞으로',
  'nav.account': '계정',
} satisfies Record<keyof typeof source, string>
