import { fireEvent, render, screen } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { UserMemoryManager } from './memory-manager.tsx'

vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: { listUserMemories: async () => [] } }))
beforeAll(loadAssistantTexts)

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('closing the dialog does not lose a memory that is half written', async () => {
  const onClose = vi.fn()
  render(<UserMemoryManager onMemoriesChanged={() => {}} onClose={onClose} />)
  press('Add a memory')
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(field, { target: { value: 'No dreams' } })
  press('Close')
  await screen.findByText('Discard what you wrote?')
  press('Keep writing')
  expect(field.value).toBe('No dreams')
  expect(onClose).not.toHaveBeenCalled()

  press('Close')
  press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})
