import { Fragment, type ReactNode, useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { artifactLabel } from '../tabs/artifact-name.tsx'
import { tabKey } from '../tabs/artifact.ts'
import type { ArtifactTabRef } from '../tabs/artifact.ts'

interface ArtifactCollectionProps {
  artifact: Extract<ArtifactTabRef, { kind: 'collection' }>
  /** The viewer of what is chosen. */
  renderEntry: (entry: ArtifactTabRef) => ReactNode
}

/** Several things of one kind, one of them open. */
export function ArtifactCollection({ artifact: { title, entries }, renderEntry }: ArtifactCollectionProps) {
  const { t } = useTranslation()
  const [selected, setSelected] = useState<string>()
  const shown = entries.find((entry) => tabKey(entry) === selected) ?? entries[0]
  if (!shown) return null
  return (
    <>
      <div
        role="group"
        aria-label={title}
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
      <Fragment key={tabKey(shown)}>{renderEntry(shown)}</Fragment>
    </>
  )
}
