/*
 * Small notices for texts of the plan that are not simply stored: two versions to choose from,
 * words whose chapter or volume is gone, a failed save, and a finished one. They hold no text
 * themselves and save nothing. What the author decides goes out through the callbacks, and the
 * owner of the text has to act on it and take the notice away. The exception is the notice of a
 * finished save, which hides itself after a while.
 */
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { cn, CopyButton, StatusMessage, useTranslation } from '../../../shell/index.ts'

const small = 'text-(length:--text-supporting-size)'

interface TwoTextsProps {
  message: string
  /** Of the novel. */
  language: string
  mine: string
  /**
   * May be empty when the other side cleared the text. A translated sentence then stands in its
   * place, without the language of the novel on it.
   */
  stored: string
  /** Goes on with what the author has written. */
  onOpen: (event: MouseEvent<HTMLElement>) => void
  onKeepMine: () => void
  onKeepStored: () => void
}

/** What the author has written, and what stands there by now. One of them stays. */
export function TwoTexts({
  message,
  language,
  mine,
  stored,
  onOpen,
  onKeepMine,
  onKeepStored,
}: TwoTextsProps) {
  const { t } = useTranslation()
  const box = 'flex flex-col items-start gap-2 rounded-(--radius-element) border p-2.5'
  return (
    <div className="my-1 flex min-w-0 flex-col gap-2">
      <StatusMessage tone="warning" className={cn(small, 'text-(--color-text-warning)')}>
        {message}
      </StatusMessage>
      <div className="grid grid-cols-2 gap-4 @max-[560px]:grid-cols-1">
        <div className={cn(box, 'border-(--color-border-emphasized)')}>
          <button
            type="button"
            lang={language}
            className="grow cursor-text text-start wrap-anywhere whitespace-pre-wrap"
            onClick={onOpen}
          >
            {mine}
          </button>
          <Button size="sm" label={t('assets.volumeOutline.keepMine')} onClick={onKeepMine} />
        </div>
        <div className={cn(box, 'border-transparent bg-(--color-background-muted)')}>
          <p
            lang={stored ? language : undefined}
            className="grow wrap-anywhere whitespace-pre-wrap select-text"
          >
            {stored || t('assets.volumeOutline.conflictCurrentEmpty')}
          </p>
          <Button size="sm" label={t('assets.volumeOutline.keepStored')} onClick={onKeepStored} />
        </div>
      </div>
    </div>
  )
}

/** What the words belong to was deleted while they were written. */
export function GoneNotice() {
  const { t } = useTranslation()
  return (
    <StatusMessage tone="warning" className={cn(small, 'text-(--color-text-warning)')}>
      {t('assets.volumeOutline.gone')}
    </StatusMessage>
  )
}

interface GoneTextProps {
  text: string
  /** Of the novel. */
  language: string
  /**
   * The notice does not drop the text by itself; the words stay until the owner has handled this.
   */
  onDiscard: () => void
}

/** What was typed into a chapter or a volume that somebody has deleted meanwhile. */
export function GoneText({ text, language, onDiscard }: GoneTextProps) {
  const { t } = useTranslation()
  return (
    <div className="my-1 flex flex-col gap-2">
      <GoneNotice />
      <p lang={language} className="wrap-anywhere whitespace-pre-wrap select-text">
        {text}
      </p>
      <div className="flex gap-1">
        <CopyButton text={text} />
        <Button variant="ghost" size="sm" label={t('common.unsaved.discard')} onClick={onDiscard} />
      </div>
    </div>
  )
}

/**
 * The caller words the message and decides what a retry does.
 */
export function UnsavedNotice({ onRetry, children }: { onRetry: () => void; children: ReactNode }) {
  const { t } = useTranslation()
  return (
    <StatusMessage
      tone="error"
      className={small}
      action={<Button variant="ghost" size="sm" label={t('common.retry')} onClick={onRetry} />}
    >
      {children}
    </StatusMessage>
  )
}

/**
 * In milliseconds, counted from when the notice is mounted.
 */
const SHOWN_MS = 2500

/** Goes by itself. */
export function SavedNotice() {
  const { t } = useTranslation()
  const [isShown, setShown] = useState(true)
  // Runs once per mount, so a notice that has gone does not come back by rendering again; a second
  // save needs a newly mounted one. The cleanup stops the timer when the notice is removed
  // earlier.
  useEffect(() => {
    const timer = setTimeout(() => setShown(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    isShown && (
      <StatusMessage tone="success" className={cn(small, 'text-(--color-text-success)')}>
        {t('assets.volumeOutline.saved')}
      </StatusMessage>
    )
  )
}
