// First, because the pages' code looks for the bridge while it is loaded.
import './main-process.ts'
import {
  createMemoryHistory,
  createRootRoute,
  createRouter,
  Outlet,
  RouterProvider,
} from '@tanstack/react-router'
import { createRoot } from 'react-dom/client'
import '../../../../renderer/kit/page.css'
import { SharedUiProvider } from '../../../../renderer/shell/index.ts'
import { loadAssistantTexts, selectAccountStorage } from '../../../../renderer/shell/index.ts'
import { ResearchReportView } from '../../../../renderer/workspaces/references/report/research-report-view.tsx'
import type { ResearchReport } from '../../../../shared/research/index.ts'

selectAccountStorage('mei')
await loadAssistantTexts()
const root = createRoot(document.querySelector('#root')!)

Object.assign(window, {
  page: {
    show(report: ResearchReport): void {
      const page = () => (
        <SharedUiProvider>
          <main data-app-main-scroll-container="true" style={{ height: '100vh', overflow: 'auto' }}>
            <ResearchReportView report={report} onBack={() => {}} />
          </main>
        </SharedUiProvider>
      )
      const routeTree = createRootRoute({ component: page, notFoundComponent: Outlet })
      const router = createRouter({ routeTree, history: createMemoryHistory() })
      root.render(<RouterProvider key={report.id} router={router as never} />)
    },
  },
})
