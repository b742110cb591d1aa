import { parsedRecord } from '../../../shared/json.ts'
import { ALIAS_SEPARATORS } from '../../../shared/story/index.ts'

// What an author notes about an asset beside the fields that every asset has, by names of their own.

export const parseMetadata = (json: string | null): Record<string, string> =>
  Object.fromEntries(
    Object.entries(parsedRecord(json)).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string',
    ),
  )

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
  // Most assets have none, and a novel may have thousands of them.
  if (!metadataJson || metadataJson === '{}') return []
  const metadata = parsedRecord(metadataJson)
  return ALIAS_KEYS.map((key) => metadata[key])
    .filter((noted) => typeof noted === 'string')
    .flatMap((noted) => noted.split(ALIAS_SEPARATORS))
    .map((name) => name.trim())
    .filter(Boolean)
}

type Metadata = Readonly<Record<string, string>>

export const withoutAliases = (metadata: Metadata): Metadata =>
  Object.fromEntries(Object.entries(metadata).filter(([key]) => !ALIAS_KEYS.includes(key)))

/** These take the place of all other names that were noted. */
export const withAliases = (metadata: Metadata, aliases: readonly string[] | undefined): Metadata =>
  aliases ? { ...withoutAliases(metadata), aliases: aliases.join(', ') } : metadata
