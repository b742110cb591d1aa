import {
  Folder,
  ListChecks,
  type LucideIcon,
  Network,
  ScrollText,
  Shapes,
  WandSparkles,
  Waypoints,
} from 'lucide-react'
import type { TemplateProductKind } from '../../shared/templates/index.ts'
import type { MessageKey } from '../shell/index.ts'

/** How each kind of what a novel gets is called, and its sign. */
export const templateProductKinds: Record<TemplateProductKind, { labelKey: MessageKey; icon: LucideIcon }> = {
  rules: { labelKey: 'novel.settings.nav.rules', icon: ScrollText },
  plotlines: { labelKey: 'novel.outline.plotlines', icon: Waypoints },
  assets: { labelKey: 'assets.workspace', icon: Shapes },
  relationships: { labelKey: 'assets.detail.relatedAssets', icon: Network },
  outline: { labelKey: 'trash.volumes', icon: Folder },
  tasks: { labelKey: 'novel.tasks.title', icon: ListChecks },
  skills: { labelKey: 'nav.skills', icon: WandSparkles },
}
