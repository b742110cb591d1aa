/*
 * Puts the notes of a change into words, one line each, with a warning sign before the grave ones.
 * ChangeNotes draws the lines, textOf finds the wording for each kind of note, and recordsIn words
 * the counts that some of them carry.
 */
import { CircleAlert } from 'lucide-react'
import type { ChangeNote, OwnedRecords } from '../../../../shared/assistant/index.ts'
import { Icon } from '../../../kit/index.ts'
import { type Translate, useTranslation } from '../../../shell/index.ts'

/** What the author should know of a change before they decide on it. */
export function ChangeNotes({ notes }: { notes: readonly ChangeNote[] }) {
  const { t } = useTranslation()
  return notes.map((note) => {
    // Serves as the React key too, so the notes of one change need to differ in their wording.
    const text = textOf(t, note)
    // A new kind that deserves the sign has to be added here by hand; the types do not ask for it.
    const isGrave = note.note === 'noWayBack' || note.note === 'secondNovel'
    return (
      <p
        key={text}
        className="flex items-start gap-2 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
      >
        {isGrave && <Icon icon={CircleAlert} size="sm" color="warning" className="mt-0.5 shrink-0" />}
        <span className="min-w-0 wrap-anywhere">{text}</span>
      </p>
    )
  })
}

/**
 * There is no default case, so under strict checks a new kind of note does not compile until it
 * has its words here.
 */
function textOf(t: Translate, note: ChangeNote): string {
  const list = (texts: readonly string[]) => texts.join(t('ai.assistant.ask.separator'))
  switch (note.note) {
    case 'goesAlong': {
      const { novel } = note
      // The list may be empty text, which with a novel selects the shorter sentence, without
      // "records".
      const records = list(recordsIn(t, note.records))
      if (novel === undefined) return t('ai.assistant.change.goesAlong', { records })
      return records
        ? t('ai.assistant.change.goneFromWith', { novel, records })
        : t('ai.assistant.change.goneFrom', { novel })
    }
    case 'chaptersGo':
      return t('ai.assistant.change.chaptersGo', { titles: list(note.titles) })
    case 'stillPlanned':
      return t('ai.assistant.change.stillPlanned', { titles: list(note.conversations) })
    case 'proposalsRest':
      return t('ai.assistant.change.proposalsRest', { titles: list(note.names) })
    case 'within':
      return t('ai.assistant.change.within', { title: note.volume })
    case 'secondNovel':
      return t('ai.assistant.change.secondNovel', { title: note.first })
    // These are worded without any values, and their message key ends in the kind itself, so the
    // two must be renamed together.
    case 'holdsFromTheBeginning':
    case 'noWayBack':
    case 'comesBack':
    case 'pitchIsKept':
    case 'everyNovel':
    case 'styleOfNovel':
      return t(`ai.assistant.change.${note.note}`)
  }
}

/**
 * Counts that are 0 or missing are left out, so the list can be empty. The filter has already
 * removed undefined, which the compiler cannot follow into the map, hence the "!".
 */
const recordsIn = (t: Translate, records: OwnedRecords): string[] =>
  (Object.keys(records) as (keyof OwnedRecords)[])
    .filter((name) => records[name])
    .map((name) => t(`ai.assistant.change.record.${name}`, { count: records[name]! }))
