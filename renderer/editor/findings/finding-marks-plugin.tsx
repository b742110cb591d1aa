import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getRoot, type LexicalEditor, mergeRegister } from 'lexical'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import type { ProsePlace } from '../../../shared/document/index.ts'
import type { ConsistencyFinding } from '../../../shared/review/index.ts'
import { MarkCard } from '../place/mark-card.tsx'
import { paintMark, partUnder, type ProseMark } from '../place/painter.ts'

interface FindingMarksPluginProps {
  findings: readonly ConsistencyFinding[]
  /** Those that are not marked any longer, and whose words can come back. */
  decided?: readonly ConsistencyFinding[]
  labelOf: (finding: ConsistencyFinding) => string
  /**
   * What the card of marked words says. It stays when its issue is no longer among the findings. The same words may stand
   * elsewhere, too: `place` is where the author has clicked them.
   */
  renderCard: (finding: ConsistencyFinding, place: ProsePlace) => ReactNode
  /** The ids of those whose words are no longer in the chapter. */
  onGoneChange: (gone: ReadonlySet<string>) => void
}

interface FindingPart extends ProsePlace {
  finding: ConsistencyFinding
}

/** After the last change, before it is looked whether quoted words are still there. */
const PAUSE_MS = 300

const NONE: readonly ConsistencyFinding[] = []

/** Underlines what contradicts an earlier chapter, and opens the issue whose words are clicked. */
export function FindingMarksPlugin({
  findings,
  decided = NONE,
  labelOf,
  renderCard,
  onGoneChange,
}: FindingMarksPluginProps) {
  const [editor] = useLexicalComposerContext()
  const [open, setOpen] = useState<{ part: FindingPart; box: DOMRect }>()
  const tellGone = useEffectEvent(onGoneChange)
  useEffect(() => markFindings(editor, findings, setOpen), [editor, findings])
  useEffect(() => followGone(editor, [...findings, ...decided], tellGone), [editor, findings, decided])
  if (!open) return null
  const { part, box } = open
  const { finding } = part
  return (
    <MarkCard
      key={`${finding.id} ${box.x} ${box.y}`}
      label={labelOf(finding)}
      box={box}
      onClose={() => setOpen(undefined)}
    >
      {renderCard(finding, part)}
    </MarkCard>
  )
}

function markFindings(
  editor: LexicalEditor,
  findings: readonly ConsistencyFinding[],
  onOpen: (open: { part: FindingPart; box: DOMRect }) => void,
): () => void {
  const mark: ProseMark<FindingPart> = {
    name: 'quillvane-finding',
    priority: 1,
    where: ({ index: line, text }) =>
      findings.flatMap((finding) =>
        placesOf(finding.quote, text).map((start) => ({
          finding,
          line,
          start,
          end: start + finding.quote.length,
        })),
      ),
  }
  const click = (event: MouseEvent) => {
    if (getSelection()?.isCollapsed === false) return
    const found = partUnder(editor, mark, event)
    if (!found) return
    // A name among the same words would open a card, too.
    event.preventDefault()
    onOpen(found)
  }
  return mergeRegister(
    paintMark(editor, mark),
    editor.registerRootListener((root) => {
      // Before whoever else listens, however late this one comes.
      root?.addEventListener('click', click, { capture: true })
      return () => root?.removeEventListener('click', click, { capture: true })
    }),
  )
}

function placesOf(quote: string, text: string): number[] {
  const places: number[] = []
  for (
    let start = text.indexOf(quote);
    start >= 0 && quote !== '';
    start = text.indexOf(quote, start + quote.length)
  )
    places.push(start)
  return places
}

function followGone(
  editor: LexicalEditor,
  findings: readonly ConsistencyFinding[],
  tell: (gone: ReadonlySet<string>) => void,
): () => void {
  const look = () => {
    const text = editor.getEditorState().read(() => $getRoot().getTextContent())
    // The chapter is still on its way.
    if (text === '') return
    tell(new Set(findings.filter(({ quote }) => !text.includes(quote)).map(({ id }) => id)))
  }
  let pause = setTimeout(look)
  return mergeRegister(
    editor.registerUpdateListener(({ dirtyElements }) => {
      if (!dirtyElements.has('root')) return
      clearTimeout(pause)
      pause = setTimeout(look, PAUSE_MS)
    }),
    () => clearTimeout(pause),
  )
}
