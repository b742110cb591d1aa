/*
 * Checks that the list returns to its first page when the later page on display turns out empty.
 * The mocked `quillVane` serves two pages from a shared object; the test empties the second and
 * then calls the captured listener to announce the change.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { DisplayedNotification, NotificationPage } from '../../../shared/notifications/requests.ts'
import { NotificationsWorkspace } from './notifications-workspace.tsx'

const main = vi.hoisted(() => ({
  pages: [] as NotificationPage[],
  tell: () => {},
}))
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    // Null asks for the first page and any cursor for the second. The pages are looked up at each
    // call, so replacing one changes the next answer.
    listNotifications: async ({ cursor }: { cursor: object | null }) => main.pages[cursor ? 1 : 0],
    onNotificationsChanged: (listener: () => void) => ((main.tell = listener), () => {}),
    onDataChanged: () => () => {},
  },
}))
vi.mock('@tanstack/react-router', async (original) => ({
  ...(await original<object>()),
  // Turning a page also navigates, which has to work here without a router. The empty search below
  // means that no detail is open.
  useNavigate: () => () => {},
  useSearch: () => ({}),
}))

const item = (subject: string): DisplayedNotification => ({
  id: subject,
  sourceKey: `update:${subject}`,
  kind: 'update',
  outcome: 'downloaded',
  target: null,
  count: 0,
  attention: 'unread',
  occurredAt: 0,
  readAt: null,
  eventKey: 'downloaded',
  revision: 1,
  reasonCode: null,
  timeline: [],
  display: { subject, context: null, sourceAt: null },
})
const counts = { unreadCount: 0, actionCount: 0, attentionCount: 0 }

test('whoever clears the last notification of a later page sees the others again', async () => {
  main.pages = [
    { ...counts, items: [item('new')], nextCursor: { occurredAt: 0, id: 'new' } },
    { ...counts, items: [item('old')], nextCursor: null },
  ]
  await act(async () => void render(<NotificationsWorkspace />))
  // The second page is offered because the first one has a nextCursor: one page reached plus one
  // to come makes two.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: /2/ })))
  expect(screen.getByRole('listitem').textContent).toContain('old')

  // The page is replaced before the listener is called, because the call is what makes the list
  // read again.
  main.pages[1] = { ...counts, items: [], nextCursor: null }
  await act(async () => main.tell())
  expect(screen.getByRole('listitem').textContent).toContain('new')
  cleanup()
})
