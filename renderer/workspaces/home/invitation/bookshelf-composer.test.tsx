/*
 * Sends key and composition events to the ruled sheet and checks which of them lead to onSend.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { BookshelfComposer } from './bookshelf-composer.tsx'

test('Enter hands the idea on, but not while an input method composes or for a new line', () => {
  const onSend = vi.fn()
  render(<BookshelfComposer text="一座灯塔" onChange={() => {}} onSend={onSend} isPending={false} />)
  const sheet = screen.getByRole('textbox')
  // Gives false when the handler has prevented the default. So true for Shift+Enter means that the
  // browser may add its new line.
  const press = (keys: KeyboardEventInit) => fireEvent.keyDown(sheet, { key: 'Enter', ...keys })

  expect(press({ shiftKey: true })).toBe(true)
  fireEvent.compositionStart(sheet)
  expect(press({})).toBe(false)
  fireEvent.compositionEnd(sheet)
  // Browsers report 229 for a key that an input method is handling. The composition has already
  // ended here, so the flag alone wouldn't hold this Enter back.
  press({ keyCode: 229 })
  expect(onSend).not.toHaveBeenCalled()

  press({})
  expect(onSend).toHaveBeenCalledTimes(1)
})
