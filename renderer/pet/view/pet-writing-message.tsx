/*
 * Shows the pet's sentence above the figures for the chapter, the day and the session, with
 * buttons for a break that is due or being taken. The figures follow each change of the props,
 * while the sentence is held in state and changes only with its message key. The buttons call the
 * writing store directly, so the parent passes no handlers.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '../../kit/index.ts'
import { type MessageKey, useTranslation } from '../../shell/index.ts'
import { petWritingDuration } from '../writing/clock.ts'
import type { PetMoment } from '../writing/copy.ts'
import type { PetWritingProgress } from '../writing/tracker.ts'
import { type PetWritingSession, usePetWritingStore } from '../writing/writing-store.ts'

interface PetWritingMessageProps {
  progress: PetWritingProgress
  notice: PetMoment | undefined
  messageKey: MessageKey
  session: PetWritingSession | undefined
}

/** How the writing goes, in the pet's words and in figures. */
export function PetWritingMessage({ progress, notice, messageKey, session }: PetWritingMessageProps) {
  const { t, lang } = useTranslation()
  // Read without subscribing: only the actions are needed, and what changes arrives as props.
  const { startBreak, snoozeBreak, resumeSession } = usePetWritingStore.getState()
  const { current, target, countsWords, today } = progress
  // Begun minutes do not count: 119,000 ms gives 1. Without a session it is 0.
  const minutes = Math.floor((session?.elapsedMs ?? 0) / 60_000)
  // It stays as it was said, or each minute would be read aloud.
  const [said, setSaid] = useState({ messageKey, minutes })
  // Setting state while rendering makes React render again at once, before the old sentence
  // reaches the page. The condition ends that loop, as the second pass finds the keys equal. The
  // minutes are those of the moment in which the key changed.
  if (said.messageKey !== messageKey) setSaid({ messageKey, minutes })
  const count = (value: number) => value.toLocaleString(lang)
  const values = { current: count(current), target: count(target), count: count(current) }
  // A target of 0 means there is none, and the bare count is shown. In each pair the first key is
  // for characters and the second for words, which is what countsWords picks below.
  const chapterKey = target
    ? (['editor.header.wordProgress', 'editor.header.wordProgressWords'] as const)
    : (['common.charCount', 'common.wordCount'] as const)
  return (
    <>
      <p className="writing-pet-greeting" role="status" aria-live="polite">
        {t(said.messageKey, { minutes: said.minutes })}
      </p>
      <dl className="writing-pet-progress text-sm leading-5 tabular-nums">
        <Figure label={t('pets.writing.chapter')}>{t(chapterKey[countsWords ? 1 : 0], values)}</Figure>
        {today && (
          <Figure label={t('pets.writing.today')}>
            {today.current > 0 && '+'}
            {count(today.current)}
            {today.target > 0 && ` / ${count(today.target)}`}
          </Figure>
        )}
        {session && (
          <Figure label={t('pets.writing.session')}>
            <span className="writing-pet-session">{petWritingDuration(session.elapsedMs)}</span>
            {session.paused && ` · ${t(session.resting ? 'pets.writing.resting' : 'pets.writing.paused')}`}
          </Figure>
        )}
      </dl>
      {session?.breakDue && notice !== 'petting' && (
        <div className="writing-pet-break-actions flex gap-1">
          <Button size="sm" label={t('pets.writing.rest')} onClick={startBreak} />
          <Button variant="ghost" size="sm" label={t('pets.writing.snooze')} onClick={snoozeBreak} />
        </div>
      )}
      {session?.resting && (
        <Button
          variant="ghost"
          size="sm"
          className="-ms-2 justify-self-start"
          label={t('pets.writing.resume')}
          onClick={resumeSession}
        />
      )}
    </>
  )
}

/**
 * Inside a dl a div may hold a dt with its dd, so the row can be laid out without parting the
 * label from its figure.
 */
function Figure({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="writing-pet-count flex justify-between gap-3">
      <dt className="text-(--color-text-secondary)">{label}</dt>
      <dd>{children}</dd>
    </div>
  )
}
