import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { isRecord } from '../../../shared/json.ts'
import { hidesNews } from '../shared-ui/textarea.tsx'
import { type OwnUnsaved, ownUnsaved } from './unsaved-texts.ts'
import { onLeftElsewhere } from './written-elsewhere.ts'

export interface UnsavedForm<Fields> {
  /** As the author sees them. */
  fields: Fields
  change: (part: Partial<Fields>) => void
  /** What the author has changed: a save sends nothing else, or it would take back what others have written. */
  changes: Partial<Fields>
  /** By field, another text that stands there by now, while a save would replace it, or that another window has for it. `Textarea` shows it. */
  unseen: Partial<Record<keyof Fields, string>>
  /** When the words were written with which the form has opened. */
  keptAt: number | undefined
  startOver: () => void
  /**
   * Calls `send` with what was changed, and with what the texts among it were before. Where the main process refuses because
   * others have changed these texts as well, `readStored` tells how they stand now, and the author has to see them first:
   * then nothing is saved, and the answer is undefined. Saving again decides. `changes` may be empty, also when others have
   * written the very same meanwhile: what is missing there is not to be sent from anywhere else.
   */
  save: <Result>(
    send: (changes: Partial<Fields>, before: Partial<Fields>) => Promise<Result>,
    readStored: () => Promise<Fields>,
  ) => Promise<Result | undefined>
  /** Others may have changed what is stored: true when the author has to see that before a save. `save` does so by itself. */
  catchUp: (stored: Partial<Fields>) => boolean
  /** It is saved, or its author has given it up. Always the same function. */
  end: () => void
}

interface State<Fields> {
  /** What is stored, as far as the author knows. */
  known: Fields
  changes: Partial<Fields>
  unseen: UnsavedForm<Fields>['unseen']
  /** The author has typed here. Words that were left elsewhere are only shown until then, and open there again as well. */
  isOwn?: boolean
}

/** What another window has saved or given up is known here a little after it has let go. */
const SETTLED_MS = 1000

/**
 * A form whose words outlive the page and the program until they are saved or given up. `stored` is what it opens with, and
 * `texts` names the fields that are too long to be replaced unseen, or tells them by their names where fields come and go.
 */
export function useUnsavedForm<Fields extends object>(
  key: string,
  stored: Fields,
  texts: readonly (keyof Fields & string)[] | ((field: string) => boolean) = [],
): UnsavedForm<Fields> {
  const isText = typeof texts === 'function' ? texts : (field: string) => texts.some((text) => text === field)
  const own = useMemo(() => ownUnsaved(key), [key])
  const [kept, setKept] = useState(() => readKept<Fields>(own))
  const [state, setState] = useState<State<Fields>>(() =>
    meet({ known: { ...stored, ...kept?.before }, changes: kept?.changes ?? {}, unseen: {} }, stored, isText),
  )
  const [others, setOthers] = useState(() => readOthers<Fields>(own, state, isText))
  const unseen = useMemo(() => ({ ...others, ...state.unseen }), [others, state.unseen])
  /** Several changes may come before the next picture. */
  const latest = useRef(state)
  const isEnded = useRef(false)

  const isWriting = state.isOwn === true && Object.keys(state.changes).length > 0
  useEffect(() => (isWriting ? own.hold() : undefined), [own, isWriting])

  // Another window was closed in the middle. Whatever is written here would take the place of its words.
  const takeOver = useEffectEvent(() => {
    const left = isEnded.current || isWriting ? undefined : readKept<Fields>(own)
    if (!left) return
    setKept(left)
    latest.current = meet(
      { known: { ...stored, ...left.before }, changes: left.changes, unseen: {} },
      stored,
      isText,
    )
    setState(latest.current)
    setOthers(readOthers(own, latest.current, isText))
  })
  useEffect(() => {
    let settling: ReturnType<typeof setTimeout> | undefined
    const stop = onLeftElsewhere(key, () => {
      clearTimeout(settling)
      settling = setTimeout(takeOver, SETTLED_MS)
    })
    return () => {
      clearTimeout(settling)
      stop()
    }
  }, [key])

  const go = (next: State<Fields>) => {
    latest.current = next
    setState(next)
    if (isEnded.current) return
    const { changes, known, isOwn } = next
    if (Object.keys(changes).length === 0) own.drop()
    else if (isOwn) own.keep({ changes, before: openedWith(known, changes) })
  }
  const catchUp = (now: Partial<Fields>) => {
    const { current } = latest
    const next = meet(current, { ...current.known, ...now }, isText)
    // Of what is not told anew, the author has yet to see what they had to see.
    const left = Object.entries(current.unseen).filter(([field]) => !(field in now) && field in next.changes)
    go({
      ...next,
      isOwn: current.isOwn,
      unseen: { ...(Object.fromEntries(left) as typeof next.unseen), ...next.unseen },
    })
    return Object.keys(latest.current.unseen).length > 0
  }
  const end = useCallback(() => {
    isEnded.current = true
    own.drop()
  }, [own])
  return {
    fields: { ...state.known, ...state.changes },
    changes: state.changes,
    unseen,
    keptAt: kept?.keptAt,
    change(part) {
      const { current } = latest
      go({ ...current, changes: differing(current.known, { ...current.changes, ...part }), isOwn: true })
    },
    startOver() {
      setKept(undefined)
      setOthers({})
      go({ known: latest.current.known, changes: {}, unseen: {} })
    },
    async save(send, readStored) {
      for (;;) {
        const { known, changes } = latest.current
        const before = valuesOf(known, changes, isText)
        try {
          const result = await send(changes, before)
          // What was typed since is still to be saved, and nobody else has written what it replaces.
          const { current } = latest
          const stored = { ...current.known, ...changes }
          const typed = { ...current.known, ...current.changes }
          setOthers({})
          go({ ...current, known: stored, changes: differing(stored, typed), unseen: {} })
          return result
        } catch (error) {
          if (!isConflict(error)) throw error
          const now = await readStored()
          // Refused for another reason, it would be refused for ever.
          if (Object.keys(differing(known, now)).length === 0) throw error
          if (catchUp(now)) return undefined
        }
      }
    },
    catchUp,
    end,
  }
}

function readKept<Fields>(own: OwnUnsaved) {
  const kept = own.read()
  if (!kept || !isRecord(kept.value)) return undefined
  const { changes, before } = kept.value as { changes: Partial<Fields>; before: Partial<Fields> }
  return { changes, before, keptAt: kept.keptAt }
}

/** What other windows have written in the long texts and not saved. It stays theirs. */
function readOthers<Fields extends object>(
  own: OwnUnsaved,
  { known, changes }: State<Fields>,
  isText: (field: string) => boolean,
): UnsavedForm<Fields>['unseen'] {
  const fields = { ...known, ...changes } as Record<string, unknown>
  const texts = own
    .readOthers()
    .flatMap((kept) => (isRecord(kept) && isRecord(kept.changes) ? Object.entries(kept.changes) : []))
    .map(([field, text]) => [field, wordsOf(text)] as const)
    .filter(([field, text]) => isText(field) && !wordsOf(fields[field]).includes(text))
  return Object.fromEntries(texts.toReversed()) as UnsavedForm<Fields>['unseen']
}

/** Others have saved `now` since the author began. */
function meet<Fields extends object>(
  { known, changes }: State<Fields>,
  now: Fields,
  isText: (field: string) => boolean,
): State<Fields> {
  const isHidden = (field: keyof Fields) =>
    hidesNews(wordsOf(known[field]), wordsOf(changes[field]), wordsOf(now[field]))
  const unseen = (Object.keys(changes) as (keyof Fields & string)[])
    .filter((field) => isText(field) && isHidden(field))
    .map((field) => [field, wordsOf(now[field])])
  return {
    known: now,
    changes: differing(now, changes),
    unseen: Object.fromEntries(unseen) as UnsavedForm<Fields>['unseen'],
  }
}

/** Of a list of texts, each is a line. */
function wordsOf(text: unknown): string {
  if (Array.isArray(text) && text.every((line) => typeof line === 'string')) return text.join('\n').trim()
  return typeof text === 'string' ? text.trim() : ''
}

/** Of `part`, what is not the same in `whole`. */
const differing = <Fields extends object>(whole: Fields, part: Partial<Fields>): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(part).filter(
      ([field, value]) => JSON.stringify(value) !== JSON.stringify(whole[field as keyof Fields]),
    ),
  ) as Partial<Fields>

/** What `whole` has in the fields of `part` that are wanted. */
const valuesOf = <Fields extends object>(
  whole: Fields,
  part: Partial<Fields>,
  isWanted: (field: string) => boolean,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(whole).filter(([field]) => field in part && isWanted(field)),
  ) as Partial<Fields>

/** Null says that nothing was there: without it, what others write there later would seem to be known. */
const openedWith = <Fields extends object>(
  known: Fields,
  changes: Partial<Fields>,
): Record<string, unknown> =>
  Object.fromEntries(Object.keys(changes).map((field) => [field, known[field as keyof Fields] ?? null]))

/** Others have changed what a save would replace. */
export const isConflict = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === 'CONFLICT'
