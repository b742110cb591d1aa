import { FileText, Upload } from 'lucide-react'
import { useRef } from 'react'
import { Icon } from '../../kit/index.ts'
import { useTranslation } from '../i18n/use-translation.ts'

interface FileButtonProps {
  file: File | undefined
  /** What to choose, while there is none. */
  label?: string
  accept: string
  isDisabled: boolean
  onPick: (file: File) => void
}

/** Names the file that a dialog is about, and lets its author choose another one. */
export function FileButton({ file, label, accept, isDisabled, onPick }: FileButtonProps) {
  const { t } = useTranslation()
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <>
      <button
        type="button"
        disabled={isDisabled}
        data-autofocus={file ? undefined : ''}
        onClick={() => chooser.current?.click()}
        className="flex h-10 w-full items-center gap-2 rounded-(--radius-element) bg-(--color-neutral) px-3 text-start font-medium enabled:hover:bg-(--color-overlay-hover)"
      >
        <Icon icon={file ? FileText : Upload} color="secondary" />
        <span className="grow truncate">{file?.name ?? label}</span>
        {file && (
          <span className="font-normal text-(--color-text-secondary)">{t('import.dialog.changeFile')}</span>
        )}
      </button>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        onChange={({ target }) => {
          const [picked] = target.files ?? []
          if (picked) onPick(picked)
          // The same file may be chosen again after it was mended.
          target.value = ''
        }}
      />
    </>
  )
}
