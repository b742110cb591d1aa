/*
 * Labels the sidebar, the account area and the back and forward buttons of the window.
 */
import type { nav as source } from '../zh-CN/nav.ts'

/**
 * Two keys read “Author” but stay separate, since the Chinese table sets the keys and another
 * language may word them differently. A key's prefix need not match the file, as reference.window
 * shows.
 */
export const nav = {
  'nav.sidebar': 'Main navigation',
  'nav.home': 'Home',
  'nav.aiAssistant': 'AI assistant',
  'nav.trash': 'Trash',
  'nav.settings': 'Settings',
  'nav.userGuide': 'User guide',
  'nav.recentProjects': 'Recent novels',
  'nav.author': 'Author',
  'nav.localAuthor': 'Author',
  'nav.localSandbox': 'On this computer',
  'nav.signedOut': 'Not signed in',
  'nav.expandSidebar': 'Show sidebar',
  'nav.collapseSidebar': 'Hide sidebar',
  'nav.resizeSidebar': 'Sidebar width',
  'reference.window.navigation': 'Window navigation',
  'reference.window.back': 'Back',
  'reference.window.forward': 'Forward',
  'nav.account': 'Account',
} satisfies Record<keyof typeof source, string>
