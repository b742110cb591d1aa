/*
 * Checks that the preview is visible while the caret is in the field it is meant for, and hidden
 * while the caret is in another paragraph.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { VoiceCaretPreview } from './voice-caret-preview.tsx'

test('dictated words show in the text that they go into, and not in a note where its author writes meanwhile', () => {
  const { container } = render(
    <>
      <p data-prose>The lamp</p>
      <p>A note</p>
    </>,
  )
  const words = <VoiceCaretPreview text="went out" field="[data-prose]" />
  for (const [at, visibility] of [
    [0, 'visible'],
    [1, 'hidden'],
  ] as const) {
    // The caret is set before rendering, because the preview looks for it as it mounts.
    getSelection()!.collapse(container.children[at]!.firstChild, 1)
    const { unmount } = render(words)
    expect(screen.getByText('went out').style.visibility).toBe(visibility)
    unmount()
  }
})
