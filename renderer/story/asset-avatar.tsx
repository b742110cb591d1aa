import { type AssetSummary } from '../../shared/story/index.ts'
import { Icon } from '../kit/index.ts'
import { cn, usePicture } from '../shell/index.ts'
import { assetTypeIcons } from './asset-kinds.ts'

interface AssetAvatarProps {
  asset: Pick<AssetSummary, 'name' | 'type' | 'coverImage'>
  /** Size and type. */
  className?: string
}

/** Colours that say nothing: red and amber would mean trouble. */
const HUES = ['purple', 'teal', 'pink', 'blue', 'green', 'cyan'] as const

/** The same name has the same colour everywhere. */
function hueOf(name: string): (typeof HUES)[number] {
  let sum = 0
  for (const letter of name) sum = (sum * 31 + letter.codePointAt(0)!) % 9973
  return HUES[sum % HUES.length]!
}

/** The picture of an asset, or what stands in for it. Its name is always beside it. */
export function AssetAvatar({ asset: { name, type, coverImage }, className }: AssetAvatarProps) {
  const tile = cn(
    'manuscript grid size-7 shrink-0 place-items-center overflow-hidden rounded-(--radius-inner) font-semibold leading-none',
    className,
  )
  const { isMissing, onError } = usePicture(coverImage)
  if (coverImage && !isMissing) {
    return (
      <img
        src={coverImage}
        alt=""
        loading="lazy"
        decoding="async"
        onError={onError}
        className={cn(tile, 'object-cover')}
      />
    )
  }
  const [letter] = name.trim()
  if (type !== 'character' || !letter) {
    return (
      <span
        aria-hidden="true"
        className={cn(tile, 'bg-(--color-background-muted) text-(--color-icon-secondary)')}
      >
        <Icon icon={assetTypeIcons[type]} />
      </span>
    )
  }
  const hue = hueOf(name)
  return (
    <span
      aria-hidden="true"
      className={tile}
      style={{
        backgroundColor: `var(--color-background-${hue})`,
        color: `var(--color-text-${hue})`,
      }}
    >
      {letter}
    </span>
  )
}
