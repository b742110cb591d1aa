import type { ChromiumWindow } from '../windows/index.ts'
import { DIALOG_STYLE } from './style.ts'

/**
 * Draws the program's own dialogs inside a page: in its isolated world and in the top layer, with a style
 * that the page cannot reach by accident. Only clicks and keys of the author count; the page's code cannot
 * answer.
 */
export interface Frame {
  /** Empty at every call, so that a dialog can show its next step without leaving the screen. */
  dialog: HTMLDialogElement
  /** Whether the dialog fills a window of its own. */
  isAlone: boolean
  element: <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    properties?: Partial<HTMLElementTagNameMap[Name]>,
    ...children: (Node | string)[]
  ) => HTMLElementTagNameMap[Name]
}

export type Draw<Given, Answer> = (given: Given, frame: Frame) => Promise<Answer>

/** Draws one step of the dialog `id` and answers what the author did; undefined when the window closed. */
export function draw<Given, Answer>(
  window: ChromiumWindow,
  id: string,
  act: Draw<Given, Answer>,
  given: Given,
): Promise<Answer | undefined> {
  const frame = `(${String(openFrame)})(${JSON.stringify({ id, css: DIALOG_STYLE, isAlone: window.isBox })})`
  return window.inPage(`${frame}.then((frame) => (${String(act)})(${JSON.stringify(given)}, frame))`)
}

export async function endDialog(window: ChromiumWindow, id: string) {
  await window.inPage(`(${String(closeFrame)})(${JSON.stringify(id)})`)
}

/** In the page. */
async function openFrame({
  id,
  css,
  isAlone,
}: {
  id: string
  css: string
  isAlone: boolean
}): Promise<Frame> {
  if (document.readyState === 'loading') {
    await new Promise((resolve) => addEventListener('DOMContentLoaded', resolve, { once: true }))
  }
  let holder = document.getElementById(id)
  if (!holder) {
    holder = document.createElement('host-dialog')
    holder.id = id
    holder.toggleAttribute('alone', isAlone)
    const root = holder.attachShadow({ mode: 'open' })
    const style = new CSSStyleSheet() // the page's policy has no say over it
    style.replaceSync(css)
    root.adoptedStyleSheets = [style]
    root.append(document.createElement('dialog'))
    document.documentElement.append(holder)
  }
  const dialog = holder.shadowRoot!.querySelector('dialog')!
  dialog.replaceChildren()
  if (!dialog.open) dialog.showModal()
  return {
    dialog,
    isAlone,
    element: (name, properties, ...children) => {
      const element = Object.assign(document.createElement(name), properties)
      element.append(...children)
      return element
    },
  }
}

/** In the page. Closing gives the focus back to where it was. */
function closeFrame(id: string) {
  const holder = document.getElementById(id)
  holder?.shadowRoot?.querySelector('dialog')?.close()
  holder?.remove()
}
