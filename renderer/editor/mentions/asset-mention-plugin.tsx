/*
 * Finds the names of story assets in the prose, underlines them by asset type, and opens a card
 * for the one clicked. The list of names is read for the project; each new list replaces the
 * painted marks and the click listener, and closes an open card. Painting and clicking share one
 * lookup, which remembers the mentions of lines already searched.
 */
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { type LexicalEditor, mergeRegister } from 'lexical'
import { useEffect, useState } from 'react'
import { createNameFinder, type Mention } from '../../../shared/story/find-names.ts'
import type { AssetNames } from '../../../shared/story/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'
import { ASSET_TYPE_ORDER } from '../../story/index.ts'
import { MarkCard } from '../place/mark-card.tsx'
import { paintMark, partUnder, type ProseMark } from '../place/painter.ts'
import { useMarkData } from '../place/use-mark-data.ts'
import { MentionCard } from './mention-card.tsx'

interface AssetMentionPluginProps {
  projectId: string
  /** In which the novel is written, and its names. */
  language: string
}

interface OpenMention {
  mention: Mention
  box: DOMRect
}

/** Underlines the names of the story world, and says more about the one that is clicked. */
export function AssetMentionPlugin({ projectId, language }: AssetMentionPluginProps) {
  const [editor] = useLexicalComposerContext()
  const [open, setOpen] = useState<OpenMention>()
  const assets = useMarkData(
    'the names of the story world',
    useRead(`asset names:${projectId}`, () => quillVane.listAssetNames({ projectId }), {
      shows: ['assets'],
      projectId,
    }),
  )
  // Until the names are there, nothing is painted and clicks are not heard.
  useEffect(() => (assets ? markMentions(editor, assets, setOpen) : undefined), [editor, assets])
  if (!open) return null
  const { mention, box } = open
  return (
    <MarkCard
      key={`${mention.asset.id} ${box.x} ${box.y}`}
      label={mention.asset.names[0]!}
      box={box}
      onClose={() => setOpen(undefined)}
    >
      <MentionCard asset={mention.asset} projectId={projectId} language={language} />
    </MarkCard>
  )
}

/** More than stand near the window. */
const KNOWN_LINES = 500

function markMentions(
  editor: LexicalEditor,
  assets: readonly AssetNames[],
  onOpen: (mention: OpenMention | undefined) => void,
): () => void {
  const find = createNameFinder(assets)
  /** Each kind asks about the same lines. */
  const known = new Map<string, Mention[]>()
  // Searches a line once, though one mark for each type asks about it. The cache belongs to a
  // single list of names, so it cannot return mentions from an older one.
  const mentionsIn = (text: string) => {
    const mentions = known.get(text) ?? find(text)
    // Bounds the cache by emptying it whole: it grows to 501 lines, and the next call clears it
    // and starts again with one. `mentions` was taken before, so the current answer is not lost.
    if (known.size > KNOWN_LINES) known.clear()
    known.set(text, mentions)
    return mentions
  }
  const marks = ASSET_TYPE_ORDER.map((type): ProseMark<Mention> => ({
    name: `quillvane-asset-${type}`,
    where: ({ text }) => mentionsIn(text).filter(({ asset }) => asset.type === type),
  }))
  const click = (event: MouseEvent) => {
    // What a review has found at the same words comes first, and whoever has selected words wants those.
    if (event.defaultPrevented || getSelection()?.isCollapsed === false) return
    // Misses become empty arrays and vanish, so the first hit in `ASSET_TYPE_ORDER` wins where
    // names of several types overlap.
    const found = marks.flatMap((mark) => partUnder(editor, mark, event) ?? [])[0]
    // A click beside all names passes undefined and so closes the open card.
    onOpen(found && { mention: found.part, box: found.box })
  }
  // The last entry registers nothing; it runs on cleanup, so that no card outlives the marks it
  // was opened from.
  return mergeRegister(
    ...marks.map((mark) => paintMark(editor, mark)),
    editor.registerRootListener((root) => {
      root?.addEventListener('click', click)
      return () => root?.removeEventListener('click', click)
    }),
    () => onOpen(undefined),
  )
}
