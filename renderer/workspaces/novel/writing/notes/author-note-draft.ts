import { isRecord } from '../../../../../shared/json.ts'
import { keepText } from '../../../../editor/index.ts'
import { isTextComposing } from '../../../../kit/index.ts'
import {
  hidesNews,
  ownUnsaved,
  type OwnUnsaved,
  quillVane,
  registerEditorSave,
  unsavedKeys,
} from '../../../../shell/index.ts'

const SAVE_AFTER_MS = 800
const KEY = 'author-note-draft:'

export interface AuthorNote {
  value: string
  /** What the chapter has is known: until then nobody should write over it. */
  isRead: boolean
  /** The chapter doesn't have it yet. */
  isPending: boolean
  hasFailed: boolean
  /** Words that stood in its place and are in no chapter any longer. */
  other: string | undefined
}

/** How a note outlives the page. Without `text` only the other words are left. */
interface KeptNote {
  text?: string
  /** What the chapter may have had when it was typed. */
  before: string[]
  other?: string
}

const drafts = new Map<string, ChapterAuthorNoteDraft>()

/** The note to the readers of a chapter, one for all its views, which saves itself. */
export function acquireChapterAuthorNoteDraft(chapterId: string): ChapterAuthorNoteDraft {
  let draft = drafts.get(chapterId)
  if (!draft) drafts.set(chapterId, (draft = new ChapterAuthorNoteDraft(chapterId)))
  return draft
}

/** What the author has typed and the chapter doesn't have yet. */
export function getLiveNote(chapterId: string): string | undefined {
  const note = drafts.get(chapterId)?.getSnapshot()
  return note?.isPending ? note.value : undefined
}

/** What a crash has left waits until its chapter opens, and one that was deleted since never does. */
export async function takeUpLeftNotes(): Promise<void> {
  for (const key of unsavedKeys(KEY)) {
    const id = key.slice(KEY.length)
    const stored = await quillVane.getChapterNote({ id })
    acquireChapterAuthorNoteDraft(id).follow(stored)
  }
}

class ChapterAuthorNoteDraft {
  readonly #chapterId: string
  readonly #unsaved: OwnUnsaved
  readonly #listeners = new Set<() => void>()
  #note: AuthorNote
  /** What an earlier page could not save, until it is known what the chapter has. */
  #left: KeptNote | undefined
  /** What the chapter has, as far as is known. */
  #known = ''
  /** What is on its way there. */
  #written: string | undefined
  #saving: Promise<void> | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #unregister: (() => void) | undefined
  /** Until the chapter has the note, no other window takes it for what a crash has left. */
  #release: (() => void) | undefined

  constructor(chapterId: string) {
    this.#chapterId = chapterId
    this.#unsaved = ownUnsaved(`${KEY}${chapterId}`)
    this.#left = readKept(this.#unsaved)
    const { other } = this.#left ?? {}
    this.#note = { value: '', isRead: false, isPending: false, hasFailed: false, other }
  }

  readonly getSnapshot = (): AuthorNote => this.#note

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Hears what the chapter has, null when it is gone. A note that nobody is writing follows it. */
  follow(stored: string | null): void {
    const left = this.#left
    this.#left = undefined
    if (this.#note.isPending) return
    this.#known = stored ?? this.#known
    // The space around it is not stored, and stays where the author has typed it.
    const value = this.#known.trim() === this.#note.value.trim() ? this.#note.value : this.#known
    this.#publish({ value, isRead: true })
    if (left?.text === undefined) return
    if (isSame(left.text, this.#known)) return this.#keep()
    if (stored === null || left.before.some((text) => isSame(text, stored))) {
      this.edit(left.text)
      void this.save().catch(() => {})
    } else {
      // Somebody has written another one since, and that holds.
      this.#publish({ other: withWords(this.#note.other, left.text) })
      this.#keep()
    }
  }

  edit(value: string): void {
    this.#publish({ value, isPending: true })
    this.#keep()
    this.#release ??= this.#unsaved.hold()
    this.#unregister ??= registerEditorSave(async () => {
      // It is on the disk in any case, so a failure holds up nobody who wants to leave. Half a word is no text yet.
      if (!isTextComposing()) await this.save().catch(() => {})
    })
    this.#saveSoon()
  }

  dropOther(): void {
    this.#publish({ other: undefined })
    this.#keep()
  }

  /** Resolves when the chapter has the text of this moment. */
  save(): Promise<void> {
    clearTimeout(this.#timer)
    if (this.#saving) {
      // It takes what was typed since along, unless it fails.
      return this.#written === this.#note.value ? this.#saving : this.#saving.catch(() => this.save())
    }
    if (!this.#note.isPending) return Promise.resolve()
    this.#saving = this.#write().finally(() => {
      this.#written = undefined
      this.#saving = undefined
    })
    return this.#saving
  }

  #saveSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      if (isTextComposing()) this.#saveSoon()
      else this.save().catch(() => {})
    }, SAVE_AFTER_MS)
  }

  async #write(): Promise<void> {
    while (this.#note.isPending) {
      const note = (this.#written = this.#note.value)
      const before = this.#known
      const answer = await quillVane
        .saveChapterNote({ id: this.#chapterId, note, before })
        .catch((error: unknown) => {
          this.#publish({ hasFailed: true })
          throw error
        })
      const isSaved = answer?.isSaved ?? true
      this.#known = answer?.note ?? note
      // The latest save wins, but nobody's words are lost.
      const { other: kept } = this.#note
      const other = !isSaved && hidesNews(before, note, this.#known) ? withWords(kept, this.#known) : kept
      if (!answer && note.trim()) keepText(`${this.#chapterId} note`, note)
      this.#publish({ isPending: !isSaved || this.#note.value !== note, hasFailed: false, other })
      this.#keep()
    }
    this.#release?.()
    this.#release = undefined
    this.#unregister?.()
    this.#unregister = undefined
  }

  #publish(part: Partial<AuthorNote>): void {
    this.#note = { ...this.#note, ...part }
    for (const listener of this.#listeners) listener()
  }

  #keep(): void {
    const { value, isPending, other } = this.#note
    const before = [this.#known, this.#written ?? this.#known]
    if (!isPending && other === undefined) return this.#unsaved.drop()
    const kept: KeptNote = { ...(isPending && { text: value }), before, other }
    this.#unsaved.keep(kept)
  }
}

const isSame = (one: string, other: string) => one.trim() === other.trim()

/** Nobody may have copied yet what is there. */
function withWords(there: string | undefined, words: string): string | undefined {
  const added = words.trim()
  if (!there || !added) return there || added || undefined
  return there.includes(added) ? there : `${there}\n\n${added}`
}

function readKept(unsaved: OwnUnsaved): KeptNote | undefined {
  const kept = unsaved.read()?.value
  return isRecord(kept) && Array.isArray(kept.before) ? (kept as unknown as KeptNote) : undefined
}
