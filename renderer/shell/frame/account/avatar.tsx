/*
 * Draws a round picture of a person, or the first letter of the name when there is no URL or its
 * picture has failed to load.
 */
import { useState } from 'react'
import { profilePictureUrl } from '../../../../shared/media/addresses.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'

interface AvatarProps {
  /** Empty, or a picture that cannot be had: the first letter of the name stands for it. */
  url?: string | null
  name: string
  className?: string
}

export function Avatar({ url, name, className }: AvatarProps) {
  const { t } = useTranslation()
  const shape = cn('size-8 shrink-0 rounded-full border border-(--color-border)', className)
  // Holds the address that failed, not a flag, so a different `url` is tried at once without any
  // reset.
  const [missing, setMissing] = useState<string>()
  if (url && url !== missing) {
    return (
      <img
        src={profilePictureUrl(url)}
        alt={name}
        className={cn('object-cover', shape)}
        onError={() => setMissing(url)}
      />
    )
  }
  // Destructuring takes a whole code point, so a surrogate pair is not cut in half. A blank name
  // falls back to the translated word.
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
