/*
 * Checks the search field against a made-up palette context: where its text comes from and goes
 * to, which row it names as active, who sees a key first, and when it takes focus. Each case
 * renders through one helper, which hands back the context and the input.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { Dialog } from '../../dialog/dialog.tsx'
import { CommandPaletteContext, type CommandPalette } from '../../keyboard/command-palette-context.ts'
import { CommandPaletteInput, type CommandPaletteInputProps } from './command-palette-input.tsx'

afterEach(cleanup)

/**
 * Both arguments override defaults, so a case states just what it is about. The palette's
 * functions are fresh spies on each call.
 */
function renderInput(props: CommandPaletteInputProps = {}, palette: Partial<CommandPalette> = {}) {
  const value: CommandPalette = {
    search: 'cha',
    setSearch: vi.fn(),
    isOpen: true,
    listId: 'commands',
    highlightedIndex: 2,
    getItemId: (index) => `command-${index}`,
    onKeyDown: vi.fn(),
    isBusy: false,
    ...palette,
  }
  render(
    <CommandPaletteContext value={value}>
      <CommandPaletteInput {...props} />
    </CommandPaletteContext>,
  )
  return { palette: value, input: screen.getByRole<HTMLInputElement>('combobox') }
}

test('it shows and changes the search of the palette, unless the page holds the text', () => {
  const { palette, input } = renderInput()
  expect(input.value).toBe('cha')
  fireEvent.change(input, { target: { value: 'chap' } })
  expect(palette.setSearch).toHaveBeenCalledExactlyOnceWith('chap')
  // The helper looks for a single combobox, so the first must be gone before the second render.
  cleanup()
  const onValueChange = vi.fn()
  const owned = renderInput({ value: 'own', onValueChange })
  fireEvent.change(owned.input, { target: { value: 'owned' } })
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith('owned')
  expect(owned.palette.setSearch).not.toHaveBeenCalled()
})

// An index of 2 names the row through getItemId, while -1 stands for no row and must leave the
// attribute out, which getAttribute reports as null.
test.each([
  [2, 'command-2'],
  [-1, null],
])('with row %i highlighted it names %j', (highlightedIndex, id) => {
  expect(renderInput({}, { highlightedIndex }).input.getAttribute('aria-activedescendant')).toBe(id)
})

test('an owner who prevents a key keeps it from the palette', () => {
  const { palette, input } = renderInput({
    onKeyDown: (event) => {
      if (event.key === 'Enter') event.preventDefault()
    },
  })
  fireEvent.keyDown(input, { key: 'Enter' })
  expect(palette.onKeyDown).not.toHaveBeenCalled()
  // The second key shows that the owner's handler blocks Enter alone and not the palette as such.
  fireEvent.keyDown(input, { key: 'ArrowDown' })
  expect(palette.onKeyDown).toHaveBeenCalledOnce()
})

test('it takes focus when it appears, but not in a dialog that stands in the page', async () => {
  const { input } = renderInput()
  await waitFor(() => expect(document.activeElement).toBe(input))
  cleanup()
  render(
    <Dialog isOpen isInline aria-label="Commands">
      <CommandPaletteInput />
    </Dialog>,
  )
  // Focus is asked for in an animation frame. This frame is requested after the render, so a focus
  // scheduled by the field would have happened by the time it resolves.
  await new Promise((resolve) => requestAnimationFrame(resolve))
  expect(document.activeElement).toBe(document.body)
})
