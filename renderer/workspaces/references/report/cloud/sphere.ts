export interface SpherePoint {
  x: number
  y: number
  z: number
}

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5))

/** Where a word hangs on the unit sphere. Frequent ones come first and would all hang at its top, so neighbours are far apart. */
export function spherePoint(index: number, count: number): SpherePoint {
  const place = (index * strideOf(count)) % count
  const y = 1 - (2 * (place + 0.5)) / count
  const around = Math.sqrt(1 - y * y)
  return {
    x: around * Math.cos(place * GOLDEN_ANGLE),
    y,
    z: around * Math.sin(place * GOLDEN_ANGLE),
  }
}

/** Reaches every place once, in steps of about a golden section. */
function strideOf(count: number): number {
  let stride = Math.max(1, Math.round(count * 0.618))
  while (divisorOf(stride, count) > 1) stride++
  return stride
}

const divisorOf = (one: number, other: number): number => (other === 0 ? one : divisorOf(other, one % other))

/** `z` 1 faces the viewer. */
export function turned({ x, y, z }: SpherePoint, yaw: number, pitch: number): SpherePoint {
  const across = x * Math.cos(yaw) + z * Math.sin(yaw)
  const deep = z * Math.cos(yaw) - x * Math.sin(yaw)
  return {
    x: across,
    y: y * Math.cos(pitch) - deep * Math.sin(pitch),
    z: y * Math.sin(pitch) + deep * Math.cos(pitch),
  }
}

/** The angles that bring a point to the front. */
export const facing = ({ x, y, z }: SpherePoint) => ({
  yaw: -Math.atan2(x, z),
  pitch: Math.atan2(y, Math.hypot(x, z)),
})

export interface CloudWord {
  point: SpherePoint
  /** At scale 1. */
  width: number
  height: number
  isImportant: boolean
}

export interface PlacedWord {
  x: number
  y: number
  scale: number
  opacity: number
  order: number
  isVisible: boolean
}

const PERSPECTIVE = 2.9
const EDGE_PX = 4
const GAP_PX = 2
/** Of the words at the back: they stay readable. */
const FAINTEST = 0.76

/** Where each word stands on the screen, from the centre. Of words that would overlap the front one is seen. */
export function placeWords(
  words: readonly CloudWord[],
  { yaw, pitch }: { yaw: number; pitch: number },
  { width, height }: { width: number; height: number },
): PlacedWord[] {
  const radius = Math.min(0.29 * width, 0.4 * height)
  const depths = words.map(({ point }) => turned(point, yaw, pitch))
  const placed = depths.map(({ x, y, z }, at): PlacedWord => {
    const near = (radius * PERSPECTIVE) / (PERSPECTIVE - z)
    return {
      x: x * near * 1.28,
      y: -y * near * 0.88,
      scale: 0.9 + 0.08 * (z + 1),
      opacity: words[at]!.isImportant ? 1 : FAINTEST + (1 - FAINTEST) * ((z + 1) / 2) ** 1.2,
      order: Math.round((z + 1) * 50),
      isVisible: false,
    }
  })
  const priority = (at: number) => depths[at]!.z + (words[at]!.isImportant ? 4 : 0)
  const taken: { x: number; y: number; halfWidth: number; halfHeight: number }[] = []
  for (const at of words.map((_, index) => index).sort((one, other) => priority(other) - priority(one))) {
    const word = placed[at]!
    const box = {
      x: word.x,
      y: word.y,
      halfWidth: (words[at]!.width * word.scale) / 2,
      halfHeight: (words[at]!.height * word.scale) / 2,
    }
    const isOutside =
      Math.abs(box.x) + box.halfWidth > width / 2 - EDGE_PX ||
      Math.abs(box.y) + box.halfHeight > height / 2 - EDGE_PX
    const collides = taken.some(
      (other) =>
        Math.abs(other.x - box.x) < other.halfWidth + box.halfWidth + GAP_PX &&
        Math.abs(other.y - box.y) < other.halfHeight + box.halfHeight + GAP_PX,
    )
    word.isVisible = words[at]!.isImportant || (!isOutside && !collides)
    if (word.isVisible) taken.push(box)
  }
  return placed
}

/** Sizes from the rarest word to the most frequent one. */
export function wordSizes(counts: readonly number[], hostWidth: number): number[] {
  const [least, most] = [Math.sqrt(Math.min(...counts)), Math.sqrt(Math.max(...counts))]
  const range = hostWidth < 280 ? 16 : 22
  return counts.map(
    (count) => 12 + range * (most === least ? 1 : (Math.sqrt(count) - least) / (most - least)),
  )
}
