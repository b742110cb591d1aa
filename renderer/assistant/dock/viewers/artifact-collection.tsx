/*
 * Shows a row of buttons for the entries of a collection, and below it the body of the chosen one.
 * The choice is local state; the session and the `onClose` of the collection are passed on to the
 * body unchanged.
 */
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { artifactLabel, type ArtifactTabRef, type ArtifactViewerProps, tabKey } from '../../artifact-kinds.ts'
import { ArtifactTabBody } from './artifact-tab-body.tsx'

/** What one answer has made of a kind. */
export interface CollectionRef extends ArtifactTabRef {
  label: MessageKey
  entries: readonly ArtifactTabRef[]
}

/** Several things of one kind, one of them open. */
export function ArtifactCollection({
  artifact: { label, entries },
  ...place
}: ArtifactViewerProps<CollectionRef>) {
  const { t } = useTranslation()
  const [selected, setSelected] = useState<string>()
  // The choice is kept as a key, so it still holds when the entries arrive as new objects. Before
  // the first click, or once the chosen entry is gone, the first one is shown.
  const shown = entries.find((entry) => tabKey(entry) === selected) ?? entries[0]
  // Only an empty collection gets here without an entry.
  if (!shown) return null
  // The `key` on the body makes React mount it anew for another entry, so no state of the previous
  // one stays behind.
  return (
    <>
      <div
        role="group"
        aria-label={t(label)}
        className="flex shrink-0 flex-wrap gap-1 border-b border-(--color-border) px-5 py-2"
      >
        {entries.map((entry) => {
          const key = tabKey(entry)
          return (
            <Button
              key={key}
              size="sm"
              variant={entry === shown ? 'secondary' : 'ghost'}
              aria-pressed={entry === shown}
              label={artifactLabel(entry, t)}
              onClick={() => setSelected(key)}
            />
          )
        })}
      </div>
      <ArtifactTabBody key={tabKey(shown)} artifact={shown} {...place} />
    </>
  )
}
