/*
 * Runs beginMessage against the real store and checks that onTaken needs a consumer and comes a
 * microtask after it, once.
 */
import { expect, test, vi } from 'vitest'
import { useAiAssistantStore } from './assistant-store.ts'
import { beginMessage } from './begin-message.ts'

test('words stay where they were written until the message field has them', async () => {
  const { consumeComposerPrefill, prefillComposer } = useAiAssistantStore.getState()
  const onTaken = vi.fn()
  const begin = () => beginMessage('/create-skill Write like rain', { scopeType: 'global' }, { onTaken })
  begin()
  prefillComposer('Check this chapter')
  consumeComposerPrefill('any')
  await Promise.resolve()
  expect(onTaken).not.toHaveBeenCalled()

  // The first text was replaced before anything consumed it, so only this second start can lead to
  // onTaken.
  begin()
  consumeComposerPrefill('any')
  // The field takes them in this moment.
  expect(onTaken).not.toHaveBeenCalled()
  await Promise.resolve()
  expect(onTaken).toHaveBeenCalledOnce()
})
