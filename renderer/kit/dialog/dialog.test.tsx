/*
 * Drives the dialog through native events and watches two things: whether it stays shown and
 * whether `onOpenChange` is called. The `isOpen` prop stays true throughout, so a request to close
 * never hides the dialog by itself.
 */
import { cleanup, fireEvent, render, waitFor } from '@testing-library/react'
import { StrictMode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Dialog, type DialogProps } from './dialog.tsx'

afterEach(cleanup)

/**
 * StrictMode runs the effects twice, so the dialog is shown, closed and shown again before a test
 * begins.
 */
const draw = (props: Partial<DialogProps>) =>
  render(<Dialog isOpen aria-label="Question" {...props} />, { wrapper: StrictMode }).getByLabelText(
    'Question',
  )

test.each([
  ['form', true],
  ['required', false],
] as const)('a "%s" dialog that something else closes stays, and asks: %s', async (purpose, asks) => {
  const onOpenChange = vi.fn()
  const dialog = draw({ purpose, onOpenChange }) as HTMLDialogElement
  expect(dialog.open).toBe(true)
  dialog.close()
  // The "close" event may arrive after `close()` returns; its listener is what shows the dialog
  // again.
  await waitFor(() => expect(dialog.open).toBe(true))
  expect(onOpenChange.mock.calls).toEqual(asks ? [[false]] : [])
})

test('late word of a closing that was taken back asks nothing', () => {
  const onOpenChange = vi.fn()
  // The dialog is still open here, which marks the event as outdated.
  fireEvent(draw({ onOpenChange }), new Event('close'))
  expect(onOpenChange).not.toHaveBeenCalled()
})

test('a file field that was cancelled does not close the dialog around it', () => {
  const onOpenChange = vi.fn()
  const dialog = draw({ onOpenChange, children: <input type="file" aria-label="Cover" /> })
  // It bubbles up to the dialog's listener, which compares the target and ignores it.
  fireEvent(dialog.querySelector('input') as Element, new Event('cancel', { bubbles: true }))
  expect(onOpenChange).not.toHaveBeenCalled()
  fireEvent(dialog, new Event('cancel', { cancelable: true }))
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false)
})

test('in the page it holds neither focus nor Escape', () => {
  const onOpenChange = vi.fn()
  const dialog = draw({ isInline: true, onOpenChange })
  expect([dialog.tagName, dialog.getAttribute('role')]).toEqual(['DIV', 'group'])
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(onOpenChange).not.toHaveBeenCalled()
  expect(document.body.style.position).toBe('')
})
