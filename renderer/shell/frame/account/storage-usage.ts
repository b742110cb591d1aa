const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

/** The nearest readable size: whole up to kilobytes, with one decimal above. */
export function formatBytes(bytes: number): string {
  let size = amount(bytes)
  let unit = 0
  while (size >= 1024 && unit < UNITS.length - 1) {
    size /= 1024
    unit += 1
  }
  return `${unit < 2 ? Math.round(size) : size.toFixed(1)} ${UNITS[unit]}`
}

type StorageLevel = 'ok' | 'warn' | 'full'

export function storageLevel(usedBytes: number, limitBytes: number): StorageLevel {
  const [used, limit] = [amount(usedBytes), amount(limitBytes)]
  if (limit === 0) return 'ok'
  if (used >= limit) return 'full'
  return used / limit >= 0.8 ? 'warn' : 'ok'
}

/** The texts and the percentage of one line about used storage. */
export function storageLine(usedBytes: number, limitBytes: number) {
  const [used, limit] = [amount(usedBytes), amount(limitBytes)]
  return {
    usedLabel: formatBytes(used),
    limitLabel: formatBytes(limit),
    remainingLabel: formatBytes(limit - used),
    percent: limit === 0 ? 0 : Math.min(100, Math.round((used / limit) * 100)),
  }
}

const amount = (bytes: number) => (Number.isFinite(bytes) ? Math.max(bytes, 0) : 0)
