import { act, render } from '@testing-library/react'
import type { ComponentProps } from 'react'
import { expect, test, vi } from 'vitest'
import type { PetRun } from '../status.ts'
import { ConnectedPet } from './connected-pet.tsx'
import type { WritingPet } from './writing-pet.tsx'

type Shown = ComponentProps<typeof WritingPet>
/**
 * Mock factories are lifted above the imports, so the object they write to has to be lifted with
 * them.
 */
const pet = vi.hoisted(() => ({}) as { shown: Shown })
vi.mock('./writing-pet.tsx', () => ({
  WritingPet(props: Shown) {
    pet.shown = props
    return null
  },
}))
vi.mock('./reply-preview.ts', () => ({ usePetReplyPreview: () => '' }))
vi.mock('../../shell/notifications/use-notification-page.ts', () => ({ useNotificationPage: () => ({}) }))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: {} }))

test('whoever has dismissed the first question of an answer hears of its second', () => {
  const run = { runId: 'run', sessionId: 'talk', unseen: false, lastEventSequence: 1, updatedAt: 1 }
  const petWhile = (status: PetRun['status']) => (
    <ConnectedPet
      runs={[{ ...run, status } as PetRun]}
      reservedRight={0}
      onOpen={() => {}}
      onSettings={() => {}}
    />
  )
  const { rerender } = render(petWhile('waiting_user'))
  const { status } = pet.shown
  expect(status.kind).toBe('waiting')
  act(() => pet.shown.onDismiss(status.eventKey))
  expect(pet.shown.status.kind).not.toBe('waiting')
  // Both questions have the key 'run:waiting'. Only this step between them takes the key off the
  // list and makes the component forget the dismissal.
  rerender(petWhile('running'))
  rerender(petWhile('waiting_user'))
  expect(pet.shown.status.kind).toBe('waiting')
})
