import { useEffect, useMemo, useRef, useState } from 'react'
import type { AssetDetail } from '../../../../shared/story/index.ts'
import type { AssetForm } from './asset-form.ts'
import { type CaughtUp, restoreCaughtUp, writtenByOthers } from './catch-up.ts'
import { keepForm, readKeptForm, unsavedFormOf } from './kept-forms.ts'

/** What the author writes in the form of `target`. It outlives the program until the form has an end. */
export function useKeptForm(target: string, asset: AssetDetail | undefined, open: () => AssetForm) {
  const unsaved = useMemo(() => unsavedFormOf(target), [target])
  const [kept, setKept] = useState(() => readKeptForm(unsaved))
  const [opened, setOpened] = useState(open)
  const [begun] = useState(() => (kept ? restoreCaughtUp(opened, kept, asset) : { form: opened, unseen: {} }))
  const [form, setForm] = useState(begun.form)
  const [unseen, setUnseen] = useState(() => ({
    ...writtenByOthers(unsaved, opened, begun.form),
    ...begun.unseen,
  }))
  const isEnded = useRef(false)
  const isWritten = JSON.stringify(form) !== JSON.stringify(opened)
  // Words that were left elsewhere open there again as well, until the author goes on with them here.
  const [isOwn, setOwn] = useState(false)
  const isWriting = isOwn && isWritten
  useEffect(() => (isWriting ? unsaved.hold() : undefined), [isWriting, unsaved])
  const goOnFrom = (stored: AssetForm) => {
    setKept(undefined)
    setOpened(stored)
    setForm(stored)
    setUnseen({})
    unsaved.drop()
  }
  return {
    opened,
    form,
    /** Something in it is not saved. */
    isWritten,
    setForm: (next: AssetForm) => {
      setForm(next)
      setOwn(true)
      if (!isEnded.current) keepForm(unsaved, opened, next)
    },
    /** What others have written in the same texts. */
    unseen,
    /** When the words were kept with which the form has opened. */
    keptAt: kept?.keptAt,
    /** Goes on from what others have stored meanwhile. */
    reopen(now: CaughtUp) {
      setOpened(now.opened)
      setForm(now.form)
      setUnseen(now.unseen)
    },
    /** All that the author has written is stored by now. */
    goOnFrom,
    startOver: () => goOnFrom(opened),
    /** It is saved, or its author has given it up. */
    end() {
      isEnded.current = true
      unsaved.drop()
    },
  }
}
