/*
 * Turns the target of a notification into a way to its page. The hook decides by the target on
 * display whether the router knows such a page, and its caller leaves out the open button on
 * undefined. The function it returns goes by the target that it is handed at the click, which may
 * be fresher than the one on display.
 */
import { useNavigate, useRouter } from '@tanstack/react-router'
import type { NotificationTarget } from '../../../shared/notifications/requests.ts'
import { PROJECT_PATH, useAppStore, useProjectNavigation } from '../../shell/index.ts'
import { normalizeSettingsTab } from '../settings/tabs.ts'

/** The assistant's page. As plain text, because that route may not be there yet. */
const ASSISTANT_PATH: string = '/ai-assistant'

/** Leads to what a notification is about; undefined where the program has no page for it. */
export function useNotificationSource(
  shown: NotificationTarget | null,
): ((target: NotificationTarget) => void) | undefined {
  const navigate = useNavigate()
  const { openProject } = useProjectNavigation()
  const pages = useRouter().routesByPath
  const path = shown && pathOf(shown)
  // `in` compares whole keys, so the paths from pathOf must be spelled exactly as the router's
  // own, without ids or a query filled in.
  if (!path || !(path in pages)) return undefined
  return (target) => {
    if (target.kind === 'session') {
      void navigate({ href: `${ASSISTANT_PATH}?session=${encodeURIComponent(target.sessionId)}` })
    } else if (target.kind === 'chapter') {
      const { projectId, chapterId } = target
      openProject({ projectId, destination: 'writing', chapterId })
      useAppStore.getState().requestChapterReport({ projectId, chapterId })
    } else if (target.kind === 'batch') {
      openProject({ projectId: target.projectId, destination: 'writing' })
    } else {
      // An update ends up here. Release notes on display never get this function, as pathOf has no
      // path for them.
      void navigate({ to: '/settings', search: { tab: normalizeSettingsTab('local') } })
    }
  }
}

function pathOf(target: NotificationTarget): string | undefined {
  switch (target.kind) {
    case 'session':
      return ASSISTANT_PATH
    case 'chapter':
    case 'batch':
      return PROJECT_PATH
    case 'update':
      return '/settings'
    case 'release-notes':
      // The detail view prints these notes itself, so there is nowhere further to go.
      return undefined
  }
}
