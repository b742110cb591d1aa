/*
 * Ties an open chapter to the prose checker: editor changes start timed checks, answers flow into
 * the chapter's hints, and these are painted and published to the lens store. The host does the
 * checking, while `hints` decides what to ask and holds what was found. Nothing can be checked
 * before `setConfig` has supplied a configuration. `end` must be called to stop the timer, the
 * listeners and the host.
 */
import { $getRoot, type LexicalEditor } from 'lexical'
import { proseOf } from '../../../shared/document/index.ts'
import type { LintConfigSnapshot, LintViolation } from '../../../shared/lint/index.ts'
import { isComplianceCategory, useLintLensStore } from '../../shell/index.ts'
import { flash } from '../place/flash.ts'
import { paintMark, partUnder, type ProseMark, repaintMark } from '../place/painter.ts'
import { revealWords } from '../place/reveal.ts'
import { createChapterHints } from './chapter-hints.ts'
import { createLintHost } from './lint-host.ts'

/** After the last change, before its lines are checked, and before the chapter is as a whole. */
const LINES_PAUSE_MS = 300
/**
 * Counted from the last change, not from the check of the lines: 300 ms, then another 700.
 */
const CHAPTER_PAUSE_MS = 1000

export interface HintUnderPointer {
  hint: LintViolation
  box: DOMRect
}

export interface LintSession {
  setConfig: (snapshot: LintConfigSnapshot) => void
  hintUnder: (point: { x: number; y: number }) => HintUnderPointer | undefined
  end: () => void
}

/** Checks an open chapter while it is written, and paints what was found, until it is ended. */
export function beginLintSession(editor: LexicalEditor, chapterId: string): LintSession {
  const { reportHostStatus, publishOccurrences } = useLintLensStore.getState()
  // Must exist before the host, which may report a status while it is being created. `host` itself
  // is read only when a request is sent, so nothing may be asked before the next statement is
  // done.
  const hints = createChapterHints((request) => host.post(request))
  const host = createLintHost({
    onResponse(response) {
      if (hints.receive(response)) show()
    },
    onStatus(status) {
      if (status.chapterStatsDisabled) hints.forgetChapter()
      reportHostStatus(status)
    },
    onLoss() {
      hints.askAgain()
      show()
    },
  })
  const markOf = (name: string, isCompliance: boolean): ProseMark<LintViolation> => ({
    name,
    priority: isCompliance ? 2 : 1,
    where: (line) =>
      hints.hintsIn(line).filter(({ category }) => isComplianceCategory(category) === isCompliance),
  })
  // Where both lie over the same words, the graver one is told of.
  const marks = [markOf('quillvane-compliance', true), markOf('quillvane-phrasing', false)]
  const show = () => {
    for (const mark of marks) repaintMark(editor, mark)
    publishOccurrences(chapterId, hints.list())
  }

  const readProse = () => proseOf(editor.getEditorState().read(() => $getRoot().getTextContent()))
  let configHash: string | undefined
  let pause: ReturnType<typeof setTimeout> | undefined
  const checkLines = () => {
    hints.checkLines(readProse())
    show()
    pause = setTimeout(checkChapter, CHAPTER_PAUSE_MS - LINES_PAUSE_MS)
  }
  const checkChapter = () => hints.checkChapter(readProse())
  // `pause` holds either timer, so a change also cancels a chapter check still to come. With
  // changes at 0 and 500 ms, lines are checked at 300 and 800, and the chapter only at 1500.
  const checkSoon = () => {
    clearTimeout(pause)
    pause = setTimeout(checkLines, LINES_PAUSE_MS)
  }

  const stops = [
    ...marks.map((mark) => paintMark(editor, mark)),
    editor.registerUpdateListener(({ dirtyElements }) => {
      // Lexical marks the ancestors of a changed node as dirty up to the root, so a mere move of
      // the selection starts no check.
      if (dirtyElements.has('root')) checkSoon()
    }),
    useLintLensStore.subscribe(({ focusRequest }, before) => {
      // Compared by identity, because the subscriber hears of every change in the store. A new
      // request object for the same hint reveals it again.
      if (!focusRequest || focusRequest === before.focusRequest) return
      const place = hints.list().find(({ id }) => id === focusRequest.id)
      if (!place) return
      revealWords(editor, place)
      flash(editor, [place])
    }),
  ]
  return {
    setConfig(snapshot) {
      // Something else in it has changed, by which nobody checks.
      if (snapshot.configHash === configHash) return
      configHash = snapshot.configHash
      // The host comes first: a worker without a configuration drops requests, and the idle host
      // empties its queue when it gets one. The lines are then checked at once, without the usual
      // pause.
      host.setConfig(snapshot)
      hints.setIdentity(configHash)
      clearTimeout(pause)
      checkLines()
    },
    hintUnder(point) {
      for (const mark of marks) {
        const found = partUnder(editor, mark, point)
        if (found) return { hint: found.part, box: found.box }
      }
      return undefined
    },
    end() {
      clearTimeout(pause)
      for (const stop of stops) stop()
      host.dispose()
      publishOccurrences(undefined, [])
    },
  }
}
