/*
 * Shows pictures as a wrapping row of tiles, each in one of three states: the picture, a retry
 * button after an error, or a spinner. Passing onRemove switches the whole list to small square
 * tiles with a remove button; without it a loaded tile keeps the picture's proportions and the row
 * aligns to the end. The gallery holds no state: both callbacks only report a key, and the caller
 * changes the list.
 */
import { RotateCw, X } from 'lucide-react'
import type { AssistantImageReference } from '../../../shared/media/index.ts'
import { Button, Spinner } from '../../kit/index.ts'
import { cn, type MessageKey, useTranslation } from '../../shell/index.ts'

interface GalleryImage {
  /**
   * Serves as React's list key and as what the callbacks hand back, so it has to be unique within
   * images.
   */
  key: string
  name: string
  /** Absent while the picture is being read. */
  image?: AssistantImageReference
  /**
   * The retry button needs image to be absent, but the tile's title and error border follow this
   * key even beside a picture.
   */
  errorKey?: MessageKey
}

interface AssistantImageGalleryProps {
  images: readonly GalleryImage[]
  /** Only before the message is sent. */
  onRemove?: (key: string) => void
  /**
   * Without it the retry button is still drawn, and a click does nothing.
   */
  onRetry?: (key: string) => void
}

/** The pictures of a message. */
export function AssistantImageGallery({ images, onRemove, onRetry }: AssistantImageGalleryProps) {
  const { t } = useTranslation()
  if (images.length === 0) return null
  const button = { variant: 'secondary', size: 'sm', isIconOnly: true } as const
  return (
    <ul className={cn('flex flex-wrap gap-2', !onRemove && 'justify-end')}>
      {images.map(({ key, name, image, errorKey }) => (
        <li
          key={key}
          style={{ aspectRatio: image && !onRemove ? image.width / image.height : undefined }}
          title={errorKey ? `${name}: ${t(errorKey)}` : name}
          className={cn(
            'group/image relative grid place-items-center overflow-hidden rounded-(--radius-element) bg-(--color-neutral)',
            onRemove ? 'size-16' : 'h-28 max-w-full',
            errorKey && 'border border-(--color-error)',
          )}
        >
          {image ? (
            <img
              src={image.url}
              alt={name}
              // The picture store cleans away what was not sent for a day.
              onError={() => onRemove?.(key)}
              className="size-full object-cover"
            />
          ) : errorKey ? (
            <Button
              {...button}
              icon={RotateCw}
              label={t('ai.assistant.images.retry', { name })}
              onClick={() => onRetry?.(key)}
            />
          ) : (
            <Spinner size="sm" />
          )}
          {onRemove && (
            <span className="absolute end-0 top-0 opacity-0 group-focus-within/image:opacity-100 group-hover/image:opacity-100 pointer-coarse:opacity-100">
              <Button
                {...button}
                icon={X}
                label={t('ai.assistant.images.remove', { name })}
                onClick={() => onRemove(key)}
              />
            </span>
          )}
        </li>
      ))}
    </ul>
  )
}
