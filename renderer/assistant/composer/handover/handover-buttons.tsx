/*
 * Renders a plus button that opens a hidden file input and passes the chosen files to add, which
 * sorts pictures from other files. Once the conversation has files that aren't new, a second
 * button flips showsOlder, which the handover holds so that HandoverStrip can list them.
 */
import { Paperclip, Plus } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import type { Handover } from './use-handover.ts'

/** Lets the author choose files and pictures, and look at those from before. */
export function HandoverButtons({ handover }: { handover: Handover }) {
  const { add, files, showsOlder, setShowsOlder } = handover
  const older = files.filter(({ isNew }) => !isNew).length
  const { t } = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  const button = { variant: 'ghost', size: 'sm', isIconOnly: true } as const
  return (
    <>
      <Button
        {...button}
        icon={Plus}
        label={t('ai.assistant.attachments.add')}
        onClick={() => chooser.current?.click()}
      />
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // The spread copies the File objects into an array first, because clearing the value
          // below empties the input's own list.
          add([...(target.files ?? [])])
          // The same file may be chosen again.
          target.value = ''
        }}
      />
      {older > 0 && (
        <Button
          {...button}
          icon={Paperclip}
          label={t('ai.assistant.attachments.older', { count: older })}
          aria-pressed={showsOlder}
          onClick={() => setShowsOlder(!showsOlder)}
        />
      )}
    </>
  )
}
