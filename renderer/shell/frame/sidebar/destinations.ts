import { House, Library, type LucideIcon, Shapes, Sparkles, Trash2, WandSparkles } from 'lucide-react'
import type { MessageKey } from '../../i18n/translate.ts'

interface Destination {
  to: string
  labelKey: MessageKey
  icon: LucideIcon
}

/** Where the sidebar leads, from top to bottom. A subject with a page of its own adds its line here. */
export const DESTINATIONS: readonly Destination[] = [
  { to: '/', labelKey: 'nav.home', icon: House },
  { to: '/ai-assistant', labelKey: 'nav.aiAssistant', icon: Sparkles },
  { to: '/references', labelKey: 'nav.references', icon: Library },
  { to: '/assets', labelKey: 'assets.globalLibrary.title', icon: Shapes },
  { to: '/skills', labelKey: 'nav.skills', icon: WandSparkles },
  { to: '/trash', labelKey: 'nav.trash', icon: Trash2 },
]
