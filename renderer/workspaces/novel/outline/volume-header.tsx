import { useCallback } from 'react'
import type { OutlineNode } from '../../../../shared/novel/index.ts'
import { Heading } from '../../../kit/index.ts'
import { quillVane, useTranslation } from '../../../shell/index.ts'
import { OutlineText } from './outline-text.tsx'
import { volumeTextKey } from './text-keys.ts'

interface VolumeHeaderProps {
  title: string
  /** Of the novel. */
  language: string
  /** How much stands in it. */
  facts: string
  /** Absent for the chapters that are in no volume. */
  volume: OutlineNode | undefined
  /** It was deleted elsewhere, with words on the screen that were not saved. */
  isGone: boolean
  onSaved: (volume: OutlineNode) => void
  /** A lasting function. */
  onWrite: (volume: OutlineNode, isWritten: boolean) => void
}

/** What a volume is called, how long it is, and what it tells. */
export function VolumeHeader({
  title,
  language,
  facts,
  volume,
  isGone,
  onSaved,
  onWrite,
}: VolumeHeaderProps) {
  const { t } = useTranslation()
  const report = useCallback((isWritten: boolean) => volume && onWrite(volume, isWritten), [onWrite, volume])
  return (
    <header className="flex flex-col pb-4">
      <Heading level={1} lang={language} className="manuscript wrap-anywhere">
        {title}
      </Heading>
      <p className="pb-2 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
        {facts}
      </p>
      {volume && (
        <OutlineText
          key={volume.id}
          unsavedKey={volumeTextKey(volume.id)}
          language={language}
          stored={volume.summary ?? ''}
          label={t('editor.volume.summaryLabel')}
          placeholder={t('editor.volume.summaryPlaceholder')}
          save={async (summary, before) =>
            onSaved(
              await quillVane.updateOutlineNode({ id: volume.id, summary, before: { summary: before } }),
            )
          }
          readStored={async () => {
            const nodes = await quillVane.listOutlineNodes(volume.projectId)
            return nodes.find(({ id }) => id === volume.id)?.summary ?? ''
          }}
          isGone={isGone}
          onWrite={report}
        />
      )}
    </header>
  )
}
