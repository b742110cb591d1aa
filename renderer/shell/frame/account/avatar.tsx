import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'

interface AvatarProps {
  /** Empty or absent, the first letter of the name stands for the picture. */
  url?: string | null
  name: string
  className?: string
}

export function Avatar({ url, name, className }: AvatarProps) {
  const { t } = useTranslation()
  const shape = cn('size-8 shrink-0 rounded-full border border-(--color-border)', className)
  if (url) return <img src={url} alt={name} className={cn('object-cover', shape)} />
  const [initial] = name.trim() || t('nav.author')
  return (
    <span
      aria-hidden="true"
      className={cn(
        'manuscript flex items-center justify-center bg-(--color-background-gray) text-(length:--font-size-sm) font-semibold uppercase',
        shape,
      )}
    >
      {initial}
    </span>
  )
}
