import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fromJson, type JsonValue } from '@bufbuild/protobuf'
import { type PublishedRankingMessage, PublishedRankingSchema } from '../../proto/index.ts'

/**
 * The charts of a catalogue: `charts/` holds a file for each, in the JSON of the contract. They are read anew each time, so
 * whoever tries something out only puts another file there; one that is half written is left out. The program's maker publishes none with its source: charts are
 * either true or a lie.
 */
export function readCharts(catalogue: string | undefined): PublishedRankingMessage[] {
  const folder = catalogue && join(catalogue, 'charts')
  if (!folder || !existsSync(folder)) return []
  return readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .sort()
    .flatMap((name) => {
      try {
        const json = JSON.parse(readFileSync(join(folder, name), 'utf8')) as JsonValue
        return fromJson(PublishedRankingSchema, json)
      } catch (error) {
        console.error(`[backend] The chart ${name} is left out`, error)
        return []
      }
    })
}
