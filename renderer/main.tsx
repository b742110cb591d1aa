import './first-texts.ts'
import { RouterProvider } from '@tanstack/react-router'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { loadChineseFaces, loadJapaneseFaces, loadKoreanFaces } from './kit/index.ts'
import './kit/page.css'
import { router } from './routes.tsx'
import {
  AppErrorFallback,
  applyStoredTheme,
  ErrorBoundary,
  getLanguage,
  ignoreStrayClicks,
  keepStillWhileTyping,
  loadLanguage,
  SharedUiProvider,
  watchOtherWindows,
} from './shell/index.ts'

applyStoredTheme()
ignoreStrayClicks()
keepStillWhileTyping()
// The shelf waits for it, and a browser that has just started takes its time.
void watchOtherWindows()
await loadLanguage(getLanguage())

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root element')
createRoot(root).render(
  <StrictMode>
    <ErrorBoundary fallback={<AppErrorFallback />}>
      <SharedUiProvider>
        <RouterProvider router={router} />
      </SharedUiProvider>
    </ErrorBoundary>
  </StrictMode>,
)
// Somebody who reads the program in another language may write in one of these.
// Their lists are long, and the page also rests while it waits for its first words.
new PerformanceObserver((painted, observer) => {
  if (!painted.getEntriesByName('first-contentful-paint').length) return
  observer.disconnect()
  requestIdleCallback(() => void Promise.all([loadChineseFaces(), loadJapaneseFaces(), loadKoreanFaces()]))
}).observe({ type: 'paint', buffered: true })
