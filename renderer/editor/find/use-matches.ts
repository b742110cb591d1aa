import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext'
import { $getSelection, $isRangeSelection, $setSelection } from 'lexical'
import { useEffect, useRef, useState } from 'react'
import type { ProsePlace } from '../../../shared/document/index.ts'
import { changeInOneStep } from '../binding/one-step.ts'
import { flash } from '../place/flash.ts'
import { paintMark } from '../place/painter.ts'
import { $readLines } from '../place/prose-lines.ts'
import { $endOfSelection, $selectionAt, $startOfSelection } from '../place/prose-selection.ts'
import { revealWords } from '../place/reveal.ts'
import { type FindQuery, findText, fitCapital } from './find-text.ts'
import { $replaceText } from './replace-text.ts'

/** While somebody writes, the matches are counted again this long after the last key. */
const PAUSE_MS = 150

type Point = Pick<ProsePlace, 'line' | 'start'>

interface Matches {
  places: readonly ProsePlace[]
  /** The one that is shown; -1 where there is none. */
  index: number
  /** How many were replaced at once, until there are others. */
  replaced?: number
}

/** Where a text stands in the chapter, the match that the author is looking at, and what they do with it. */
export function useMatches({ text, isWholeWords }: FindQuery, isGoingOn: boolean) {
  const [editor] = useLexicalComposerContext()
  const [{ places, index, replaced }, setMatches] = useState<Matches>({ places: [], index: -1 })
  const current = places[index]
  /** Where the search goes on: at the caret to begin with, then at the match that was shown last. */
  const from = useRef<Point>(undefined)

  const $find = () =>
    $readLines().flatMap((line) =>
      findText(line.text, { text, isWholeWords }).map((part): ProsePlace => ({ line: line.index, ...part })),
    )
  /** The last picture may be older than the last letter of the text. */
  const find = () => {
    const found = editor.getEditorState().read($find)
    const next = found.findIndex((place) => !isBefore(place, from.current))
    return { found, at: next < 0 && found.length > 0 ? 0 : next }
  }
  const look = () => {
    const { found, at } = find()
    setMatches((before) => ({
      places: found,
      index: at,
      replaced: before.places.length === found.length ? before.replaced : undefined,
    }))
    return found[at]
  }
  const show = (place: ProsePlace | undefined) => {
    if (!place) return
    from.current = place
    revealWords(editor, place)
  }
  const $write = (wanted: readonly ProsePlace[], replacement: string) =>
    $replaceText(wanted, (found) => fitCapital(replacement, found, text))

  const latest = useRef(look)
  useEffect(() => {
    latest.current = look
  })
  useEffect(() => {
    from.current ??= editor.getEditorState().read(() => $readCaret(isGoingOn))
    show(latest.current())
    return paintMark(editor, {
      name: 'quillvane-found',
      priority: 1,
      where: (line) => findText(line.text, { text, isWholeWords }),
    })
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [editor, text, isWholeWords])
  useEffect(() => {
    if (!current) return undefined
    const where = ({ index: line }: { index: number }) => (line === current.line ? [current] : [])
    return paintMark(editor, { name: 'quillvane-found-current', priority: 2, where })
  }, [editor, current])
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = editor.registerUpdateListener(({ dirtyElements }) => {
      if (!dirtyElements.has('root')) return
      clearTimeout(timer)
      timer = setTimeout(() => latest.current(), PAUSE_MS)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [editor])

  return {
    count: places.length,
    /** Counted from 1; 0 where there is none. */
    position: index + 1,
    replaced,
    go(step: 1 | -1) {
      const { found, at } = find()
      if (found.length === 0) return
      const next = (at + step + found.length) % found.length
      setMatches({ places: found, index: next })
      show(found[next])
    },
    /** Writes over the current match and goes on to the next one. */
    replace(replacement: string) {
      const written = changeInOneStep(editor, () =>
        // Somebody else may have written there a moment ago.
        $write(
          $find().filter((place) => current && isSame(place, current)),
          replacement,
        ),
      )
      flash(editor, written)
      if (written[0]) from.current = { line: written[0].line, start: written[0].end }
      show(look())
    },
    replaceAll(replacement: string) {
      const written = changeInOneStep(editor, () => $write($find(), replacement))
      flash(editor, written)
      look()
      setMatches((now) => ({ ...now, replaced: written.length }))
    },
    /** Goes on writing at the match that is shown. */
    leave() {
      const { found, at } = find()
      const $select = () => {
        const selection = found[at] && $selectionAt(found[at])
        if (selection) $setSelection(selection)
      }
      editor.update($select, { onUpdate: () => editor.focus() })
    },
  }
}

function $readCaret(isAtEnd: boolean): Point | undefined {
  const selection = $getSelection()
  if (!$isRangeSelection(selection)) return undefined
  const caret = isAtEnd ? $endOfSelection(selection) : $startOfSelection(selection)
  return caret && { line: caret.line, start: caret.offset }
}

const isBefore = (place: Point, other: Point | undefined) =>
  other !== undefined && (place.line - other.line || place.start - other.start) < 0

const isSame = (one: ProsePlace, other: ProsePlace) => one.line === other.line && one.start === other.start
