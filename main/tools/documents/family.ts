import type {
  ChangedField,
  ChangedPart,
  DocumentKind,
  ToolArtifactRef,
} from '../../../shared/assistant/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { Connection } from '../../runtime/index.ts'
import type { Passage } from './edits/edits.ts'
import type { DocumentLocator, DocumentQuery } from './locators.ts'

/** A kind of document that the assistant finds, reads and writes by name. */
export interface DocumentFamily {
  kind: DocumentKind
  /** Absent: in every conversation. */
  foundIn?: ToolScope['scopeType']
  /** Whether the conversation has any; no model hears of the kind otherwise. Absent: it may always have some. */
  isThere?: (scope: ToolScope) => boolean
  format: DocumentFormat
  /** Those of the conversation that the model can mean, in their order; all of them when it has said nothing yet. */
  find(connection: Connection, scope: ToolScope, wanted: DocumentQuery): DocumentEntry[]
  read(scope: ToolScope, path: string): DocumentText | Promise<DocumentText>
  /** The other documents of the same thing, and what each is for. Absent: it stands alone. */
  beside?: (connection: Connection, scope: ToolScope, path: string) => DocumentsBeside
  /** What the author sees of a document that is more than a text. Absent: its text. */
  shown?: (scope: ToolScope, path: string, text: string) => ChangedField[]
  /** What a change of such a document does, field by field. */
  compare?: (before: string, after: string) => ChangedPart[]
  /** Waits for words that are typed already and stand in no document yet. Absent: no editor writes these. */
  handOverTyped?: () => Promise<void>
  /** Leaves out documents in which a search finds nothing. Absent: reading all of them is no effort. */
  narrow?: (
    scope: ToolScope,
    documents: readonly DocumentEntry[],
    isIn: (text: string) => boolean,
  ) => Promise<DocumentEntry[]>
  /**
   * Takes back how a model sets a text where the author's own does without. `replaced` is what goes for it, `whole` the
   * text that this stands in.
   */
  mend?: (written: string, replaced: Passage, whole: string, setting: TextSetting) => string
  /** The signs that a text takes on which has none yet: those of what stands beside it. */
  marksBeside?: (connection: Connection, path: string) => string
  /** Refuses what can't be saved, before the author is asked. Absent: any text can. */
  check?: (connection: Connection, scope: ToolScope, path: string, text: string) => void
  /** Absent: nobody writes these by name. */
  write?: (scope: ToolScope, path: string, change: DocumentChange) => Promise<WrittenDocument>
  /** The tool that changes what nobody writes by name. Absent: none does. */
  changedWith?: string
  /** Refuses a document that its author has to point at first, because others are called the same. */
  assertChosen?: (connection: Connection, scope: ToolScope, path: string) => void
  /** What was there before a write; undefined when it is kept no longer. */
  overwritten?: (scope: ToolScope, written: WrittenDocument) => string | undefined
  /** Puts that back. Refuses when somebody has changed the text since. */
  undo?: (scope: ToolScope, path: string, written: WrittenDocument) => Promise<void>
  /** What the card of a call opens beside the conversation. */
  artifact?: (entry: DocumentEntry) => ToolArtifactRef
}

export interface DocumentFormat {
  type: 'markdown' | 'yaml' | 'json'
  texts: Record<ToolScope['language'], FormatTexts>
  maxChars: number
  /** Of its fields, where a document is more than a text. */
  schema?: () => object
}

export interface FormatTexts {
  /** What the model must know before it writes one. */
  hint: string
  /** Empty where nobody writes any, and the hint says all. */
  example: string
  /** Where a document is more than a text: what the model must know of its fields. */
  guide?: string
}

export interface DocumentEntry {
  path: string
  locator: DocumentLocator
}

/** What a text is set by besides itself. It stays with the call, so that the same comes out whenever it is worked out again. */
export interface TextSetting {
  locator: DocumentLocator
  marks?: string
}

interface DocumentBeside {
  name: string
  description: string
  /** With which the model reads it. */
  read: DocumentLocator
}

interface DocumentsBeside {
  /** What it refers to for more. */
  references?: DocumentBeside[]
  /** What it is part of. */
  related?: DocumentBeside[]
}

export interface DocumentText {
  text: string
  /** Another one whenever the text is. */
  revision: string
  /** Why nobody can write it any more. */
  locked?: { code: string; message: string }
}

interface DocumentChange {
  /** Makes the new text out of what is there in the moment of writing, or refuses. */
  apply(now: DocumentText): string
  /** Saves in one transaction with the call's receipt. Whoever asks for the same once more gets the first answer. */
  commit(task: (connection: Connection) => WrittenDocument): Promise<WrittenDocument>
}

export interface WrittenDocument {
  revision: string
  /** With which the author can look at the change and take it back. */
  details: Record<string, unknown>
  /** Of texts that have a length in mind; 0 when the author has planned none. */
  length?: { wordCount: number; targetWordCount: number }
}
