import { memo } from 'react'
import { thumbnailUrl } from '../../../../shared/media/index.ts'
import { CUSTOM_GENRE } from '../../../../shared/novel/options.ts'
import { cn } from '../../cn.ts'
import { useTranslation } from '../../i18n/use-translation.ts'
import { genreOptions } from '../../novel/genre-options.ts'
import { genreLook, getGenreGradient } from './genre-looks.ts'
import { seededRandom } from './seeded-random.ts'
import { usePicture } from './use-picture.ts'

type BookCoverSize = 'continue' | 'shelf' | 'modal' | 'custom'

interface BookCoverProps {
  title: string
  genre: string
  coverUrl?: string | null
  /** What a drawn cover is drawn from, such as the novel's id; without it the title. */
  seed?: string
  /** "shelf" takes the width it is given, "modal" is a thumbnail, "custom" leaves the size to the class. */
  size?: BookCoverSize
  /** The language of the manuscript. */
  lang?: string
  /** Where the title stands beside it, a drawn cover says nothing. */
  hasWords?: boolean
  className?: string
}

const SIZES: Record<BookCoverSize, string> = {
  continue: 'w-46 aspect-17/24',
  shelf: 'w-full aspect-17/24',
  modal: 'w-5 aspect-17/24 rounded-[2px]',
  custom: '',
}

/** A novel's picture; without one that can be had, a cover drawn from its genre and title. */
export function BookCover({
  title,
  genre,
  coverUrl,
  seed,
  size = 'continue',
  lang,
  hasWords = true,
  className,
}: BookCoverProps) {
  const box = cn('block shrink-0 rounded-[3px]', SIZES[size], className)
  const { isMissing, onError } = usePicture(coverUrl)
  if (!coverUrl || isMissing) {
    return (
      <DrawnCover
        title={title}
        genre={genre}
        seed={seed ?? title}
        size={size}
        lang={lang}
        hasWords={hasWords}
        box={box}
      />
    )
  }
  return (
    <img
      src={size === 'modal' || size === 'shelf' ? thumbnailUrl(coverUrl) : coverUrl}
      alt={title}
      loading="lazy"
      decoding="async"
      onError={onError}
      // Pictures may otherwise be narrowed to nothing by a long title beside them.
      className={cn('max-w-none border border-(--color-border) object-cover', box)}
    />
  )
}

interface DrawnCoverProps {
  title: string
  genre: string
  seed: string
  size: BookCoverSize
  lang: string | undefined
  hasWords: boolean
  box: string
}

const GLOW = 'radial-gradient(circle at 96% 4%, rgb(from var(--color-on-dark) r g b / 0.2), transparent 42%)'
const EDGE =
  'inset 0 0 0 1px rgb(from var(--color-on-dark) r g b / 0.1), inset 5px 0 6px -5px var(--color-shadow)'

/** The second is for titles with a word that would not fit its line. */
const TITLE_SIZES = {
  continue: ['text-[21px]', 'text-[17px] hyphens-auto'],
  shelf: ['text-[15px]', 'text-[12px] hyphens-auto'],
}
const LONG_WORD = /\p{Script=Latin}{12}/u

function DrawnCover({ title, genre, seed, size, lang, hasWords, box }: DrawnCoverProps) {
  const { t, lang: pageLanguage } = useTranslation()
  const isThumbnail = size === 'modal'
  const genreOption = genreOptions.find(({ value }) => value === genre && value !== CUSTOM_GENRE)
  // Names in letters are long: they take less space, and the short form.
  const hasLetters = !/^(zh|ja|ko)/.test(pageLanguage)
  return (
    <span
      role="img"
      aria-label={title}
      className={cn(
        'home-cover-fallback relative forced-color-adjust-none overflow-hidden text-(--color-on-dark)',
        box,
      )}
      style={{ background: `${isThumbnail ? '' : `${GLOW}, `}${getGenreGradient(genre)}`, boxShadow: EDGE }}
    >
      {!isThumbnail && (
        <span className="absolute inset-0 flex flex-col">
          {/* Covers all of the cover, and ends above the title however many lines that has. */}
          <span className="min-h-0 grow mask-[linear-gradient(to_top,transparent,var(--color-on-dark)_14px)]">
            <svg
              viewBox="0 0 170 240"
              preserveAspectRatio="xMidYMid slice"
              fill="none"
              stroke="currentColor"
              className="absolute inset-0 size-full"
            >
              <CoverLines genre={genre} seed={seed} />
            </svg>
          </span>
          {hasWords && genreOption && (
            <span
              className={cn(
                'absolute inset-x-[9%] top-[8%] text-[10px] leading-3.5 uppercase opacity-95',
                hasLetters ? 'tracking-[0.08em]' : 'tracking-[0.22em]',
              )}
            >
              {t(hasLetters ? genreOption.chipKey : genreOption.labelKey)}
            </span>
          )}
          {hasWords && (
            <span
              lang={lang}
              className={cn(
                'manuscript mx-[9%] mb-[10%] line-clamp-3 shrink-0 leading-[1.35] font-[800] wrap-anywhere',
                TITLE_SIZES[size === 'continue' ? 'continue' : 'shelf'][LONG_WORD.test(title) ? 1 : 0],
              )}
            >
              {title}
            </span>
          )}
        </span>
      )}
      <span className="absolute inset-0 bg-(--cover-dim)" />
    </span>
  )
}

const CoverLines = memo(function CoverLines({ genre, seed }: { genre: string; seed: string }) {
  return genreLook(genre).drawing(seededRandom(seed))
})
