/*
 * Checks that an answer which arrives after the detail has been unmounted calls neither the opener
 * nor the close callback, while one that arrives in time calls its own once. Each round holds its
 * request open, clicks the button, unmounts or not, and only then lets the request answer.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { NotificationDetail } from './notification-detail.tsx'

const { api, openSource } = vi.hoisted(() => ({
  api: {
    onNotificationsChanged: () => () => {},
    onDataChanged: () => () => {},
    getNotificationDetail: vi.fn(),
    resolveNotification: vi.fn(),
    updateNotifications: vi.fn(),
  },
  openSource: vi.fn(),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: api }))
vi.mock('./notification-source.ts', () => ({ useNotificationSource: () => openSource }))

test('whoever has gone on while a notification was opened or cleared is not led back', async () => {
  const target = { kind: 'session', sessionId: 's', runId: 'r' }
  api.getNotificationDetail.mockResolvedValue({
    notification: {
      id: 'n',
      kind: 'assistant',
      outcome: 'completed',
      target,
      attention: 'silent',
      readAt: 1,
      revision: 1,
      timeline: [],
      display: { subject: null, context: null },
    },
    unavailable: false,
    isOutdated: false,
  })
  const onClose = vi.fn()
  // The unmounted rounds have to run first, because the mocks keep their counts from round to
  // round: each count is still 0 after them and reaches 1 in the mounted round.
  for (const hasGoneOn of [true, false])
    for (const [name, request, led] of [
      ['去看看', api.resolveNotification, openSource],
      ['清除', api.updateNotifications, onClose],
    ] as const) {
      // A promise runs its executor at once, so `answer` holds the real resolve function before
      // the click.
      let answer: (value: object) => void = () => {}
      request.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
      await act(async () => void render(<NotificationDetail id="n" onClose={onClose} />))
      fireEvent.click(screen.getByRole('button', { name }))
      if (hasGoneOn) cleanup()
      await act(async () => answer({ target, unavailable: false }))
      expect(led).toHaveBeenCalledTimes(hasGoneOn ? 0 : 1)
      cleanup()
    }
})
