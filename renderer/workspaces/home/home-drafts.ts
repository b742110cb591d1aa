import { useEffect, useRef, useState } from 'react'
import { captureAccountStorage, ownUnsaved, type OwnUnsaved } from '../../shell/index.ts'

/**
 * What an author may be writing on the home page: the idea of a novel, and a question to the assistant. Between two texts that
 * meet in one place stands what fits into its field.
 */
const DRAFTS = { quillVane_firstIdea: '\n\n', quillVane_firstQuestion: ' ' } as const
type Draft = keyof typeof DRAFTS

export interface HomeDraft {
  text: string
  onChange: (text: string) => void
  /** Empties it, unless its author has written on since this text. */
  end: (text: string) => void
}

/** A text that stays until it is emptied. */
export function useHomeDraft(draft: Draft): HomeDraft {
  const [own] = useState(() => ownUnsaved(draft))
  const [text, setText] = useState(() => readHomeDraft(draft, own))
  const latest = useRef(text)
  // By the same hand that empties it later: another one's words would stay.
  useEffect(() => takeOver(draft, own), [draft, own])
  const onChange = (changed: string) => {
    // Signing in loads the page anew, so what was written before that waits in the window's own storage.
    if (isNobodysPage()) sessionStorage.setItem(draft, changed)
    else if (changed === '') own.drop()
    else own.keep(changed)
    latest.current = changed
    setText(changed)
  }
  return {
    text,
    onChange,
    end(done) {
      if (latest.current === done) onChange('')
    },
  }
}

/** Whoever signs in may have left a text in their account before they wrote this one. */
const readHomeDraft = (draft: Draft, own: OwnUnsaved): string => {
  const texts = [own.read()?.value as string | undefined, sessionStorage.getItem(draft)]
  return [...new Set(texts.filter(Boolean))].join(DRAFTS[draft])
}

/** Whoever signs in takes them over, also those that nothing shows yet: nobody who signs in at this window after them may find them. */
export function takeOverHomeDrafts(): void {
  for (const draft of Object.keys(DRAFTS) as Draft[]) takeOver(draft, ownUnsaved(draft))
}

function takeOver(draft: Draft, own: OwnUnsaved): void {
  if (isNobodysPage()) return
  if (sessionStorage.getItem(draft)) own.keep(readHomeDraft(draft, own))
  sessionStorage.removeItem(draft)
}

/** Not the same as signed out: a page that is about to be loaded anew still belongs to its first owner. */
const isNobodysPage = () => captureAccountStorage().owner === null
