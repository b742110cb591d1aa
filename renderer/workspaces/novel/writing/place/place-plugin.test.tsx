import { LexicalComposer } from '@lexical/react/LexicalComposer'
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { flushEditorsForUpdate } from '../../../../shell/index.ts'
import { PlacePlugin } from './place-plugin.tsx'

test('no window closes over words that wait for their chapter', async () => {
  const config = { namespace: 'prose', editable: false, onError: () => {} }
  render(
    <LexicalComposer initialConfig={config}>
      <PlacePlugin projectId="novel" chapterId="chapter" />
    </LexicalComposer>,
  )
  await expect(flushEditorsForUpdate()).resolves.toBeUndefined()
  document.querySelector('textarea')!.value = 'It rained.'
  await expect(flushEditorsForUpdate()).rejects.toThrow('EDITOR_SAVE_FAILED')
})
