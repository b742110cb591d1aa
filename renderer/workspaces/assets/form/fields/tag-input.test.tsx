/*
 * Drives the tag field by key events and reads the result back from an output element. One test
 * walks a single input through composing, separators, duplicates, removal and suggestions, so each
 * step starts from the tags the previous one left.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { SharedUiProvider } from '../../../../shell/index.ts'
import { TagInput } from './tag-input.tsx'

function renderTags(onSubmit: () => void) {
  // The field keeps no tags itself, so this wrapper holds them and feeds each change back.
  const Tags = () => {
    const [tags, setTags] = useState<readonly string[]>([])
    return (
      <form onSubmit={onSubmit}>
        <TagInput
          label="Tags"
          placeholder=""
          value={tags}
          onValueChange={setTags}
          suggestions={['Courier', 'courier ', 'keeper']}
          isDisabled={false}
        />
        <output>{tags.join('|')}</output>
      </form>
    )
  }
  render(<Tags />, { wrapper: SharedUiProvider })
  return screen.getByRole('combobox')
}

test('tags are taken once each, by Enter, by a comma and by leaving; never from an unfinished candidate', () => {
  const onSubmit = vi.fn()
  const input = renderTags(onSubmit)
  const type = (value: string) => fireEvent.change(input, { target: { value } })
  // An output element has the implicit role of status.
  const tags = () => screen.getByRole('status').textContent

  type('邮差')
  fireEvent.keyDown(input, { key: ',', keyCode: 229 })
  fireEvent.keyDown(input, { key: 'Enter', isComposing: true })
  expect(tags()).toBe('')
  fireEvent.keyDown(input, { key: ',' })
  type('a, B，a')
  fireEvent.keyDown(input, { key: 'Enter' })
  type('A')
  fireEvent.blur(input)
  expect(tags()).toBe('邮差|a|B')
  // Leaving with "A" added nothing, since "a" was there, but emptied the draft. Backspace
  // therefore takes off the last tag, "B".
  fireEvent.keyDown(input, { key: 'Backspace' })
  type('c')
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(['Courier'])
  type('')
  // Up leads to the last suggestion.
  fireEvent.keyDown(input, { key: 'ArrowUp' })
  fireEvent.keyDown(input, { key: 'Enter' })
  expect(tags()).toBe('邮差|a|keeper')
  expect(onSubmit).not.toHaveBeenCalled()
})
