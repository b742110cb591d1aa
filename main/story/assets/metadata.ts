// What an author notes about an asset beside the fields that every asset has, by names of their own.

export const parseMetadata = (json: string | null): Record<string, string> =>
  Object.fromEntries(
    Object.entries(parseRecord(json)).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  )

const NOTHING: Record<string, unknown> = {}

function parseRecord(json: string | null): Record<string, unknown> {
  if (!json || json === '{}') return NOTHING
  try {
    const parsed: unknown = JSON.parse(json)
    const isRecord = typeof parsed === 'object' && parsed !== null && !Array.isArray(parsed)
    return isRecord ? (parsed as Record<string, unknown>) : NOTHING
  } catch {
    return NOTHING
  }
}

export const toMetadataJson = (metadata: Readonly<Record<string, string>>): string =>
  JSON.stringify(
    Object.fromEntries(
      Object.entries(metadata)
        .map(([key, value]) => [key.trim(), value.trim()] as const)
        .filter(([key, value]) => key && value),
    ),
  )

const ALIAS_KEYS = ['alias', 'aliases', '别名', '曾用名', '称呼']

/** By what other names the chapters may call an asset. */
export function collectAssetAliases(metadataJson: string | null): string[] {
  const metadata = parseRecord(metadataJson)
  if (metadata === NOTHING) return []
  return ALIAS_KEYS.map((key) => metadata[key])
    .filter((noted) => typeof noted === 'string')
    .flatMap((noted) => noted.split(/[,，、/|]/))
    .map((name) => name.trim())
    .filter(Boolean)
}
