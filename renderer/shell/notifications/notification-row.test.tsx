/*
 * Draws one row per case from a shared notification with a few fields changed, then checks its
 * joined text and whether it is called unread.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { DisplayedNotification } from '../../../shared/notifications/requests.ts'
import { NotificationRow } from './notification-row.tsx'

afterEach(cleanup)

/**
 * Unread and completed, so each case names only what differs from that.
 */
const item: DisplayedNotification = {
  id: 'n',
  sourceKey: 'assistant:r',
  kind: 'assistant',
  outcome: 'completed',
  target: { kind: 'session', sessionId: 's', runId: 'r' },
  count: 0,
  attention: 'unread',
  occurredAt: 0,
  readAt: null,
  eventKey: 'completed',
  revision: 1,
  reasonCode: null,
  timeline: [],
  display: { subject: '雨夜', context: '潮间带来信', sourceAt: null },
}

// The texts of neighbouring elements join without a gap, hence title and context run together. The
// batch began at 0, which must still count as a time, and its pattern leaves the date open.
test.each<[string, Partial<DisplayedNotification>, RegExp, boolean]>([
  ['an answer that nobody has read', {}, /^雨夜潮间带来信 · 已完成.*未读$/, true],
  ['one that was read', { readAt: 1 }, /^雨夜潮间带来信 · 已完成/, false],
  ['a silent one', { attention: 'silent', outcome: 'running' }, /正在进行/, false],
  ['a decision, however it is called', { attention: 'action', outcome: 'paused' }, /已暂停等你决定/, true],
  ['an outcome of a newer program', { outcome: 'teleported' }, /有新的变化/, true],
  [
    'a subject without a title',
    { display: { subject: null, context: null, sourceAt: null } },
    /^会话AI 助手/,
    true,
  ],
  [
    'a batch with its beginning',
    { kind: 'hosted-batch', display: { subject: '潮间带来信', context: null, sourceAt: 0 } },
    /^潮间带来信托管写作 · .* 开始 · 已完成/,
    true,
  ],
])('%s says so', (_name, change, text, isUnread) => {
  render(<NotificationRow item={{ ...item, ...change }} selected={false} onSelect={() => {}} />)
  const row = screen.getByRole('listitem')
  expect(row.textContent).toMatch(text)
  // Checked apart from the pattern, since some patterns don't reach the end of the row.
  expect(row.textContent.includes('未读')).toBe(isUnread)
})
