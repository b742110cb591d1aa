/*
 * Asks a question in a window's page and answers with the index of the pressed button. showMessage
 * fills in the default buttons, has drawMessage drawn through the frame, and takes the box away
 * once there is an answer. drawMessage runs in the page, so it can use nothing of this module but
 * what it is given.
 */
import { randomUUID } from 'node:crypto'
import type { MessageBox } from '../host.ts'
import type { ChromiumWindow } from '../windows/index.ts'
import { draw, endDialog, type Draw } from './frame.ts'

interface Shown extends MessageBox {
  defaultButton: number
  cancelButton: number
}

export async function showMessage(window: ChromiumWindow, message: MessageBox): Promise<number> {
  // With neither given, both are the first button, 0.
  const { defaultButton = 0, cancelButton = defaultButton } = message
  const id = randomUUID()
  const pressed = await draw(window, id, drawMessage, { ...message, defaultButton, cancelButton })
  await endDialog(window, id)
  return pressed ?? cancelButton
}

/** In the page. */
const drawMessage: Draw<Shown, number> = (
  { kind = 'info', title, message, detail, buttons, defaultButton, cancelButton },
  { dialog, element, isAlone },
) =>
  new Promise((resolve) => {
    const text = element('div', { className: 'text' })
    if (title) text.append(element('p', { className: 'title' }, title))
    text.append(element('h1', {}, message))
    if (detail) text.append(element('p', {}, detail))
    const sign = element(
      'span',
      { className: `sign ${kind}`, ariaHidden: 'true' },
      kind === 'info' ? 'i' : '!',
    )
    const row = element('div', { className: 'row end' })
    // Whoever is writing when the box comes has not read it: the next blank of their sentence is no answer.
    const READING_MS = 800
    let writtenAt = performance.now()
    // A click made by a key has detail 0, one by the mouse at least 1. Every key press restarts
    // the pause, ignored or not: after a drawing at 0, presses at 500 and 1100 ms are ignored, one
    // at 2000 counts.
    const isStillWriting = ({ detail, timeStamp }: MouseEvent) => {
      const isKey = detail === 0
      const isWriting = isKey && timeStamp - writtenAt < READING_MS
      if (isKey) writtenAt = timeStamp
      return isWriting
    }
    for (const [index, label] of buttons.entries()) {
      const button = element('button', { className: index === defaultButton ? 'main' : '' }, label)
      button.onclick = (event) => event.isTrusted && !isStillWriting(event) && resolve(index)
      row.append(button)
    }
    dialog.role = kind === 'info' ? 'dialog' : 'alertdialog'
    dialog.ariaLabel = message
    dialog.append(element('div', { className: 'message' }, sign, text), row)
    // Escape arrives here. Without preventDefault the dialog would close by itself before
    // endDialog removes it.
    dialog.oncancel = (event) => {
      event.preventDefault()
      resolve(cancelButton)
    }
    row.querySelectorAll('button')[defaultButton]?.focus()
    // A box that has a window to itself makes it as high as its text.
    if (isAlone) resizeBy(0, dialog.scrollHeight - innerHeight)
  })
