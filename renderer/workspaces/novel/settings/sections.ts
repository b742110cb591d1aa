/*
 * Holds the table from which the settings of a novel are drawn. Its order is the order of the
 * list, and its first entry opens when nothing was chosen. Each view sits behind a dynamic import,
 * so listing a section doesn't load its code.
 */
import { Brain, Info, type LucideIcon, ScrollText, SpellCheck, WandSparkles } from 'lucide-react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { lateView, type LateView, loadAssistantTexts, type MessageKey } from '../../../shell/index.ts'

export interface NovelSettingsSection {
  /** By this an answer of the assistant leads here. */
  id: 'rules' | 'memory' | 'skills' | 'checks' | 'info'
  /**
   * A key and not the text, because the table is built once on import while the text is looked up
   * at each drawing.
   */
  labelKey: MessageKey
  icon: LucideIcon
  view: LateView<{ project: ProjectRecord }>
}

/** What a novel's settings hold, the first one to begin with. A subject with settings for a novel adds its line. */
export const NOVEL_SETTINGS_SECTIONS: readonly [NovelSettingsSection, ...NovelSettingsSection[]] = [
  {
    id: 'rules',
    labelKey: 'novel.settings.nav.rules',
    icon: ScrollText,
    view: lateView(async () => (await import('./novel-rules.tsx')).NovelRules),
  },
  {
    id: 'memory',
    labelKey: 'novel.settings.nav.memory',
    icon: Brain,
    view: lateView(async () => {
      // Both load side by side, and the view is there only when both are; if either fails, the
      // whole load fails.
      const [{ NovelMemory }] = await Promise.all([import('./novel-memory.tsx'), loadAssistantTexts()])
      return NovelMemory
    }),
  },
  {
    id: 'skills',
    labelKey: 'novel.settings.nav.skills',
    icon: WandSparkles,
    view: lateView(async () => {
      const [{ NovelSkills }] = await Promise.all([import('../../skills/index.ts'), loadAssistantTexts()])
      return NovelSkills
    }),
  },
  {
    id: 'checks',
    labelKey: 'novel.settings.nav.checks',
    icon: SpellCheck,
    view: lateView(async () => (await import('./checks/novel-checks.tsx')).NovelChecks),
  },
  {
    id: 'info',
    labelKey: 'novel.settings.nav.info',
    icon: Info,
    view: lateView(async () => (await import('./novel-info.tsx')).NovelInfo),
  },
]
