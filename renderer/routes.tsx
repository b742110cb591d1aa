/*
 * Declares the pages of the application and builds the router from them. All of them are children
 * of one root, whose component is rendered around whichever page matches. Home and the assistant
 * are imported with this module, while the other pages are loaded when they are needed. Search
 * parameters come from the address and can hold anything, so the routes that read them narrow them
 * before a page sees them.
 */
import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  Navigate,
} from '@tanstack/react-router'
import { AccountApp } from './app.tsx'
import { AssistantPage } from './assistant/index.ts'
import { AppErrorFallback, loadAssistantTexts } from './shell/index.ts'
import { HomeDashboardRoute } from './workspaces/home/home-route.tsx'
import { parseReferencesSearch } from './workspaces/references/search.ts'
import { normalizeSettingsTab, type SettingsTabId } from './workspaces/settings/tabs.ts'

const root = createRootRoute({ component: AccountApp })

const home = createRoute({ getParentRoute: () => root, path: '/', component: HomeDashboardRoute })

/**
 * The second argument of lazyRouteComponent is the name of an export, so renaming the component in
 * its module means changing the string here too.
 */
const settings = createRoute({
  getParentRoute: () => root,
  path: '/settings',
  component: lazyRouteComponent(() => import('./workspaces/settings/index.ts'), 'SettingsWorkspace'),
  // A tab that is not a string is left out, and any string goes through the normalizer.
  validateSearch: ({ tab }: Record<string, unknown>): { tab?: SettingsTabId } =>
    typeof tab === 'string' ? { tab: normalizeSettingsTab(tab) } : {},
})

const notifications = createRoute({
  getParentRoute: () => root,
  path: '/notifications',
  component: lazyRouteComponent(
    () => import('./workspaces/notifications/index.ts'),
    'NotificationsWorkspace',
  ),
  // An empty id or one above 128 characters is dropped, and the page opens as if none had been
  // given.
  validateSearch: ({ notification }: Record<string, unknown>): { notification?: string } =>
    typeof notification === 'string' && notification.length >= 1 && notification.length <= 128
      ? { notification }
      : {},
})

const trash = createRoute({
  getParentRoute: () => root,
  path: '/trash',
  component: lazyRouteComponent(() => import('./workspaces/trash/index.ts'), 'TrashWorkspace'),
})

const assets = createRoute({
  getParentRoute: () => root,
  path: '/assets',
  component: lazyRouteComponent(() => import('./workspaces/assets/index.ts'), 'GlobalAssetLibrary'),
})

const references = createRoute({
  getParentRoute: () => root,
  path: '/references',
  component: lazyRouteComponent(async () => {
    // Both loads run side by side, and the page waits for the slower one. If either fails, the
    // route fails to load. Only the page module is returned, because the named export is looked up
    // in it.
    const [page] = await Promise.all([import('./workspaces/references/index.ts'), loadAssistantTexts()])
    return page
  }, 'CreativeReferencesWorkspace'),
  validateSearch: parseReferencesSearch,
  staticData: {
    // Joins the fields into one string that changes when any of them does. A missing field leaves
    // its place between the commas empty, so the same value in report and in official gives
    // different strings.
    screenOf: ({ view, report, official, template, libraryPage, templateOrigin, chart, snapshot }) =>
      [view, report, official, template, libraryPage, templateOrigin, chart, snapshot].join(),
    // True as soon as a report or an official is in the address, even an empty one, since only
    // undefined and null are passed over.
    keepsPlace: ({ report, official }) => (report ?? official) !== undefined,
  },
})

const skills = createRoute({
  getParentRoute: () => root,
  path: '/skills',
  component: lazyRouteComponent(async () => {
    const [page] = await Promise.all([import('./workspaces/skills/index.ts'), loadAssistantTexts()])
    return page
  }, 'SkillsWorkspace'),
})

/**
 * The $ marks a parameter: /projects/abc gives the page a projectId of "abc".
 */
const novel = createRoute({
  getParentRoute: () => root,
  path: '/projects/$projectId',
  component: lazyRouteComponent(() => import('./workspaces/novel/index.ts'), 'ProjectWorkspaceRoute'),
})

const assistant = createRoute({
  getParentRoute: () => root,
  path: '/ai-assistant',
  component: AssistantPage,
  // The same bounds as for a notification: 1 to 128 characters, or no session at all.
  validateSearch: ({ session }: Record<string, unknown>): { session?: string } =>
    typeof session === 'string' && session.length >= 1 && session.length <= 128 ? { session } : {},
})

/** Paths stand behind the "#" of the address, since the pages' origin serves files only. */
export const router = createRouter({
  routeTree: root.addChildren([
    home,
    settings,
    notifications,
    trash,
    assets,
    references,
    skills,
    novel,
    assistant,
  ]),
  history: createHashHistory(),
  defaultErrorComponent: AppErrorFallback,
  // An address of an older or newer program.
  defaultNotFoundComponent: () => <Navigate to="/" replace />,
})

/**
 * Merges the type of this router into the library, so that links and navigation are checked
 * against the paths above.
 */
declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}
