import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fromJson, type JsonValue } from '@bufbuild/protobuf'
import { type PublishedRankingMessage, PublishedRankingSchema } from '../../proto/index.ts'

/**
 * The charts of a catalogue: `charts/` holds a file for each, in the JSON of the contract. They are read anew each time, so
 * whoever tries something out only puts another file there. The program's maker publishes none with its source: charts are
 * either true or a lie.
 */
export function readCharts(catalogue: string | undefined): PublishedRankingMessage[] {
  if (!catalogue) return []
  const folder = join(catalogue, 'charts')
  return readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .sort()
    .map((name) =>
      fromJson(PublishedRankingSchema, JSON.parse(readFileSync(join(folder, name), 'utf8')) as JsonValue),
    )
}
