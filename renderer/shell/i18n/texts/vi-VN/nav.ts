/*
 * Supplies the Vietnamese texts for the sidebar and the window's back and forward controls, with
 * the same keys as zh-CN.
 */
import type { nav as source } from '../zh-CN/nav.ts'

/**
 * nav.author and nav.localAuthor read the same here, yet both must stay for the type check. The
 * reference.window keys also belong to this section despite their different prefix.
 */
export const nav = {
  'nav.sidebar': 'Điều hướng chính',
  'nav.home': 'Trang chủ',
  'nav.aiAssistant': 'Trợ lý AI',
  'nav.trash': 'Thùng rác',
  'nav.settings': 'Cài đặt',
  'nav.userGuide': 'Hướng dẫn sử dụng',
  'nav.recentProjects': 'Tác phẩm gần đây',
  'nav.author': 'Tác giả',
  'nav.localAuthor': 'Tác giả',
  'nav.localSandbox': 'Trên máy này',
  'nav.signedOut': 'Chưa đăng nhập',
  'nav.expandSidebar': 'Hiện thanh bên',
  'nav.collapseSidebar': 'Ẩn thanh bên',
  'nav.resizeSidebar': 'Độ rộng thanh bên',
  'reference.window.navigation': 'Điều hướng cửa sổ',
  'reference.window.back': 'Quay lại',
  'reference.window.forward': 'Tiến',
  'nav.account': 'Tài khoản',
} satisfies Record<keyof typeof source, string>
