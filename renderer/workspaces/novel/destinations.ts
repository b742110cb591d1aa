/*
 * Describes the areas of a novel's workspace as plain data, in their order. Each view wraps a
 * dynamic import, so its module is requested when the loader runs and not when this list is read.
 * The tuple type demands at least one entry, so the first can be taken without a check for
 * undefined.
 */
import { BookOpen, ListTree, type LucideIcon, PenLine, Shapes, SlidersHorizontal } from 'lucide-react'
import type { ProjectRecord, WorkspaceDestination } from '../../../shared/novel/index.ts'
import { lateView, type LateView, type MessageKey } from '../../shell/index.ts'

export interface Destination {
  /**
   * Must be one of the shared WorkspaceDestination values, the same type that a project's
   * navigation can name.
   */
  id: WorkspaceDestination
  /**
   * A key and not a text: it has to be translated where it is shown, so the list itself holds for
   * every language.
   */
  labelKey: MessageKey
  /** What an author does there. */
  descriptionKey: MessageKey
  icon: LucideIcon
  /**
   * All views take the same props, so one place can render whichever is chosen without a case for
   * each.
   */
  view: LateView<{ project: ProjectRecord }>
}

/** Where a novel's workspace leads, the first one to begin with. A subject with a place of its own adds its line. */
export const DESTINATIONS: readonly [Destination, ...Destination[]] = [
  {
    id: 'work_home',
    labelKey: 'novel.destination.workHome',
    descriptionKey: 'novel.destination.workHomeDescription',
    icon: BookOpen,
    view: lateView(async () => (await import('./home/work-home.tsx')).WorkHome),
  },
  {
    id: 'writing',
    labelKey: 'novel.destination.writing',
    descriptionKey: 'novel.destination.writingDescription',
    icon: PenLine,
    view: lateView(async () => (await import('./writing/index.ts')).ChapterEditorWorkspace),
  },
  {
    id: 'outline',
    labelKey: 'novel.destination.outline',
    descriptionKey: 'novel.destination.outlineDescription',
    icon: ListTree,
    view: lateView(async () => (await import('./outline/novel-outline.tsx')).NovelOutline),
  },
  {
    id: 'reference_library',
    labelKey: 'novel.destination.referenceLibrary',
    descriptionKey: 'novel.destination.referenceLibraryDescription',
    icon: Shapes,
    view: lateView(async () => (await import('../assets/index.ts')).ReferenceLibraryWorkspace),
  },
  {
    id: 'settings',
    labelKey: 'novel.destination.settings',
    descriptionKey: 'novel.destination.settingsDescription',
    icon: SlidersHorizontal,
    view: lateView(async () => (await import('./settings/novel-settings.tsx')).NovelSettings),
  },
]
