/*
 * Shows a book's cover, fading it in once it has loaded, or a book icon when there is no picture
 * or it fails to load. The hook supplies the address and a ref callback, which sits on the frame
 * because the image does not exist before the address is known.
 */
import { Book } from 'lucide-react'
import { useState } from 'react'
import type { RankingEntry } from '../../../../shared/research/index.ts'
import { Icon } from '../../../kit/index.ts'
import { cn } from '../../../shell/index.ts'
import { useRankingCover } from './ranking-covers.ts'

/** A book's picture, or the sign of a book where there is none. */
export function RankingCover({ entry, className }: { entry: RankingEntry; className: string }) {
  const { url, isLoading, observe } = useRankingCover(entry.bookId, entry.cover)
  // Both states hold an address and not a flag. When a new picture arrives, neither matches it any
  // longer, so it starts out hidden and unbroken without a reset.
  const [shown, setShown] = useState<string>()
  const [broken, setBroken] = useState<string>()
  const hasPicture = url !== null && url !== broken
  return (
    <span
      ref={observe}
      data-book-cover={entry.bookId}
      aria-hidden="true"
      aria-busy={isLoading || (hasPicture && url !== shown)}
      className={cn(
        'flex aspect-2/3 items-center justify-center overflow-hidden rounded-[2px] bg-(--color-neutral) text-(--color-icon-secondary) ring-1 ring-(--color-border)',
        className,
      )}
    >
      {hasPicture && (
        <img
          src={url}
          alt=""
          loading="lazy"
          decoding="async"
          onLoad={() => setShown(url)}
          onError={() => setBroken(url)}
          className={cn('size-full object-cover transition-opacity', url !== shown && 'opacity-0')}
        />
      )}
      {!hasPicture && !isLoading && <Icon icon={Book} />}
    </span>
  )
}
