/*
 * Drives the provider dialog through its visible labels and buttons, and checks what reaches the
 * mocked quillVane and when onClose is called. The mock functions are shared by the tests, and no
 * hook here resets them, so recorded calls can carry over. That is why later checks look at the
 * last call, and why the check that nothing was created yet stands in the first test.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { ModelProvider } from '../../../../shared/models/records.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { ModelProviderFormDialog } from './provider-dialog.tsx'

/**
 * It has no apiMode and no maxTokens, so the form opens with 'chat_completions' and null for them.
 */
const stored = {
  id: 'home',
  name: 'Home',
  type: 'custom',
  baseUrl: 'http://127.0.0.1:8080/v1',
  defaultModel: 'gemma',
  hasApiKey: true,
  parameters: { contextWindowTokens: 32_000 },
} as ModelProvider

/**
 * vi.mock is moved above the imports, so the object its factory returns has to be hoisted as well,
 * or it would not exist yet.
 */
const api = vi.hoisted(() => ({
  createModelProvider: vi.fn(),
  updateModelProvider: vi.fn(),
  testModelProviderConnection: vi.fn(),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: api }))
beforeAll(loadAssistantTexts)
afterEach(cleanup)

/**
 * Blur follows the change so that a field which settles its value only when it is left does so
 * too.
 */
const fill = (name: string, value: string) => {
  const field = screen.getByLabelText(name, { selector: 'input' })
  fireEvent.change(field, { target: { value } })
  fireEvent.blur(field)
}
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('a new provider is stored with the numbers as they were typed, once the window is known', async () => {
  const onClose = vi.fn()
  render(<ModelProviderFormDialog onClose={onClose} />)
  fill('Longest answer', '32,768')
  fill('Context window', '')
  press('Save')
  await screen.findAllByText('The context window is required.')
  expect(api.createModelProvider).not.toHaveBeenCalled()

  fill('Context window', '128,000')
  // The dialog recognises a refused address by the code on an Error, not by its message. Only this
  // one call rejects, so the same form goes through on the next press.
  api.createModelProvider.mockRejectedValueOnce(Object.assign(new Error('No'), { code: 'BLOCKED_ADDRESS' }))
  press('Save')
  await screen.findAllByText(/This address can’t be used/)
  expect(onClose).not.toHaveBeenCalled()

  press('Save')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(api.createModelProvider).toHaveBeenLastCalledWith(
    expect.objectContaining({ maxTokens: 32_768, contextWindowTokens: 128_000, apiKey: undefined }),
  )
})

test('a stored provider is tested as it is saved, and says so once the dialog shows something else', async () => {
  // A failed test is a resolved value, not a rejection.
  api.testModelProviderConnection.mockResolvedValue({
    ok: false,
    reason: 'authentication_required',
    message: '',
    testedAt: 0,
  })
  render(<ModelProviderFormDialog provider={stored} onClose={() => {}} />)
  press('Test connection')
  await screen.findAllByText('The server doesn’t accept this API Key.')
  // Only the id is sent, so the saved settings are tested and not the fields.
  expect(api.testModelProviderConnection).toHaveBeenCalledWith({ id: 'home' })
  expect(screen.queryByText(/with the saved settings/)).toBeNull()

  fill('Address', 'https://example.com/v1')
  expect(screen.getByText(/with the saved settings/)).toBeTruthy()
  expect(screen.getByText(/belongs to the earlier address/)).toBeTruthy()
})

// The second row expects baseUrl although it was not edited, because a typed key is sent together
// with its address.
test.each([
  ['Name', 'Attic', { name: 'Attic' }],
  ['API Key', 'secret', { apiKey: 'secret', baseUrl: stored.baseUrl }],
])('a save leaves what another window may have changed meanwhile: %s', async (field, typed, sent) => {
  const onClose = vi.fn()
  render(<ModelProviderFormDialog provider={stored} onClose={onClose} />)
  fill(field, typed)
  press('Save')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(api.updateModelProvider).toHaveBeenLastCalledWith({ id: 'home', ...sent })
})

test('an author reads which request format the models at this address want', () => {
  render(<ModelProviderFormDialog onClose={() => {}} />)
  expect(screen.queryByText(/OpenAI’s current models want/)).toBeTruthy()
  fill('Address', 'https://opencode.ai/zen/v1')
  expect(screen.queryByText(/Claude models can’t be used/)).toBeTruthy()
  fill('Address', 'http://127.0.0.1:8080/v1')
  expect(screen.queryByText(/models want|Claude/)).toBeNull()
})

test('closing the dialog does not lose an address that is half entered', () => {
  const onClose = vi.fn()
  render(<ModelProviderFormDialog onClose={onClose} />)
  fill('Address', 'http://127.0.0.1:8080/v1')
  press('Cancel')
  press('Keep writing')
  expect(screen.getByLabelText<HTMLInputElement>('Address').value).toBe('http://127.0.0.1:8080/v1')
  expect(onClose).not.toHaveBeenCalled()

  press('Cancel')
  press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})
