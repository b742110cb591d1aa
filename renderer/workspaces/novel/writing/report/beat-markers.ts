/**
 * Where the signs of beats stand on a track, each as near to its place in the chapter as the others allow. All in pixels;
 * `index` is the place of the ratio in the list.
 */
export function layoutBeatMarkers(
  ratios: readonly number[],
  trackWidth: number,
  glyphWidth: number,
): { index: number; center: number }[] {
  if (ratios.length === 0 || trackWidth <= 0 || glyphWidth <= 0) return []
  const placed = ratios
    .map((ratio, index) => ({ index, ratio: Math.min(1, Math.max(0, ratio)) }))
    .sort((one, other) => one.ratio - other.ratio)
  const start = glyphWidth / 2
  const length = trackWidth - glyphWidth
  if (length <= 0) return placed.map(({ index }) => ({ index, center: trackWidth / 2 }))
  if (placed.length * glyphWidth > length + glyphWidth) {
    const step = length / (placed.length - 1)
    return placed.map(({ index }, place) => ({ index, center: start + place * step }))
  }
  const centers = placed.map(({ ratio }) => start + ratio * length)
  // Each gives way to the one before, and those at the end back to what room there is.
  for (let place = 1; place < centers.length; place++)
    centers[place] = Math.max(centers[place]!, centers[place - 1]! + glyphWidth)
  let limit = start + length
  for (let place = centers.length - 1; place >= 0; place--) {
    centers[place] = Math.min(centers[place]!, limit)
    limit = centers[place]! - glyphWidth
  }
  return placed.map(({ index }, place) => ({ index, center: centers[place]! }))
}
