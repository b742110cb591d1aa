import type { FileChoice } from '../host.ts'
import type { ChromiumWindow } from '../windows/index.ts'

/**
 * The system's own file dialog, which the browser shows for a page, with the real paths behind its answer.
 */
export async function chooseFiles(window: ChromiumWindow, wish: FileChoice): Promise<string[]> {
  const { several = false, extensions = [] } = wish
  return window.pathsInPage(
    `(${String(pickFiles)})(${JSON.stringify({ several, accept: extensions.map((each) => `.${each}`).join() })})`,
  )
}

/** In the page. */
function pickFiles({ several, accept }: { several: boolean; accept: string }): Promise<File[]> {
  return new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', multiple: several, accept })
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}
