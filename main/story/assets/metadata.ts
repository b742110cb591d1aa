// What an author notes about an asset beside the fields that every asset has, by names of their own.

export function parseMetadata(json: string | null): Record<string, string> {
  if (!json || json === '{}') return {}
  try {
    const parsed: unknown = JSON.parse(json)
    if (typeof parsed !== 'object' || parsed === null || Array.isArray(parsed)) return {}
    return Object.fromEntries(
      Object.entries(parsed).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
    )
  } catch {
    return {}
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
  const metadata = parseMetadata(metadataJson)
  return ALIAS_KEYS.flatMap((key) => metadata[key]?.split(/[,，、/|]/) ?? [])
    .map((name) => name.trim())
    .filter(Boolean)
}
