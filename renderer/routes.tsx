import { createHashHistory, createRootRoute, createRoute, createRouter } from '@tanstack/react-router'
import { AccountApp } from './app.tsx'
import { AppErrorFallback } from './shell/index.ts'
import { HomeDashboardRoute } from './workspaces/home/home-route.tsx'

const root = createRootRoute({ component: AccountApp })

const home = createRoute({ getParentRoute: () => root, path: '/', component: HomeDashboardRoute })

/** Paths stand behind the "#" of the address, since the pages' origin serves files only. */
export const router = createRouter({
  routeTree: root.addChildren([home]),
  history: createHashHistory(),
  defaultErrorComponent: AppErrorFallback,
})

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}
