/*
 * Fetches release notes and renders their Markdown under the restrictions that text from outside
 * needs. A body picks the text in the language of the interface, falls back to English with a
 * notice, and says so when neither has words. Where a caller wants to know that the notes were
 * read, the body wraps them in a watcher that reports once their beginning is seen and offers a
 * retry if the report fails.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Components, Options } from 'react-markdown'
import type { ReleaseNotes } from '../../../shared/updates/index.ts'
import { Button } from '../../kit/index.ts'
import { type Read, useRead } from '../data/use-read.ts'
import { useTranslation } from '../i18n/use-translation.ts'
import { MarkdownLink } from '../markdown/elements.tsx'
import { Markdown } from '../markdown/markdown.tsx'
import { observeSeen } from '../notifications/use-visible-notification.ts'
import { quillVane } from '../quill-vane.ts'
import { StatusMessage } from '../shared-ui/states/status-message.tsx'

/** They come from outside: no pictures, and only links that nobody can listen to. */
const components: Components = {
  // A link with another scheme, or a relative one, keeps its words but can't be followed.
  a: ({ node: _node, ...link }) =>
    link.href?.startsWith('https://') ? <MarkdownLink {...link} /> : <span>{link.children}</span>,
  img: () => null,
}

/** Below the headings of the page, whichever the text begins with. */
const TOP_HEADING = 3
/**
 * Moves all headings by the same distance, so that their order of rank stays. Depths 2, 3 and 6
 * have 2 as their top and become 3, 4 and, held at the limit of 6, 6 instead of 7. Without
 * headings the minimum is Infinity, but then the loop has nothing to change. Headings inside
 * quotes or lists are not direct children of the tree and keep their depth.
 */
const lowerHeadings = () => (tree: { children: { type: string; depth?: number }[] }) => {
  const headings = tree.children.filter(({ type }) => type === 'heading')
  const top = Math.min(...headings.map(({ depth = 1 }) => depth))
  for (const heading of headings) heading.depth = Math.min(6, heading.depth! - top + TOP_HEADING)
}
const transforms: Options['remarkPlugins'] = [lowerHeadings]

export function ReleaseNotesMarkdown({ markdown }: { markdown: string }) {
  return <Markdown content={markdown} components={components} transforms={transforms} />
}

/** What has been published about one version, or about all of them. */
export const useReleaseNotes = (
  version?: string,
): Read<{ currentVersion: string; entries: ReleaseNotes[] }> =>
  useRead(`release notes:${version ?? ''}`, () =>
    quillVane.getReleaseNotes(version ? { version } : undefined),
  )

interface ReleaseNotesBodyProps {
  entry: ReleaseNotes
  /** Called once somebody has seen where the notes begin. */
  onRead?: () => Promise<unknown>
}

/** The notes on one version, in the language of the interface or else in English. */
export function ReleaseNotesBody({ entry, onRead }: ReleaseNotesBodyProps) {
  const { t, lang } = useTranslation()
  // Kept apart from the text that is shown: its absence decides on the notice and marks the
  // wrapper as English, while the notice itself is marked with the language of the interface.
  const own = entry.locales[lang]?.markdown
  const markdown = own ?? entry.locales['en-US']?.markdown
  if (!markdown) return <p className="text-(--color-text-secondary)">{t('updates.notesUnavailable')}</p>
  const notes = <ReleaseNotesMarkdown markdown={markdown} />
  return (
    <div lang={own === undefined ? 'en-US' : undefined}>
      {own === undefined && (
        <p lang={lang} className="mb-2 text-(--color-text-secondary)">
          {t('updates.notesLanguageFallback')}
        </p>
      )}
      {onRead ? (
        <SeenOnce key={entry.version} onSeen={onRead}>
          {notes}
        </SeenOnce>
      ) : (
        notes
      )}
    </div>
  )
}

/**
 * The caller keys this by version, so other notes start with a fresh attempt and no old failure.
 */
function SeenOnce({ onSeen, children }: { onSeen: () => Promise<unknown>; children: ReactNode }) {
  const { t } = useTranslation()
  const notes = useRef<HTMLDivElement>(null)
  const [attempt, setAttempt] = useState(0)
  const [hasFailed, setHasFailed] = useState(false)
  // As an effect event it calls the latest `onSeen` without being a dependency, so a new function
  // from the parent doesn't start the watching again.
  const tell = useEffectEvent(async () => {
    try {
      await onSeen()
      setHasFailed(false)
    } catch (error) {
      setHasFailed(true)
      throw error
    }
  })
  // The first element stands for the beginning, however long the notes are. Retry raises
  // `attempt`, which runs this again and watches anew.
  useEffect(() => {
    const beginning = notes.current?.firstElementChild
    return beginning ? observeSeen(beginning, () => tell()) : undefined
  }, [attempt])
  return (
    <>
      <div ref={notes}>{children}</div>
      {hasFailed && (
        <StatusMessage
          tone="error"
          action={
            <Button
              variant="ghost"
              size="sm"
              label={t('common.retry')}
              onClick={() => setAttempt(attempt + 1)}
            />
          }
        >
          {t('updates.markReadFailed')}
        </StatusMessage>
      )}
    </>
  )
}
