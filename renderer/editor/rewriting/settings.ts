import { isRecord, parsedJson } from '../../../shared/json.ts'
import { MAX_VERSIONS, REWRITE_PRIVACY, type RewritePrivacy } from '../../../shared/rewriting/index.ts'
import { accountStorage } from '../../shell/index.ts'

/** How an author wants their versions. */
export interface RewriteSettings {
  count: number
  /** Even though they have picked another one before. */
  useDefaultModel: boolean
  multiModel: boolean
}

const KEY = 'quillVane_rewriteVersions'

export function readRewriteSettings(): RewriteSettings {
  const stored = parsedJson(accountStorage.getItem(KEY) ?? '')
  const { count, useDefaultModel, multiModel } = isRecord(stored) ? stored : {}
  return {
    count: Number.isInteger(count) ? Math.min(Math.max(Number(count), 1), MAX_VERSIONS) : 1,
    useDefaultModel: useDefaultModel === true,
    multiModel: multiModel === true,
  }
}

export const keepRewriteSettings = (settings: RewriteSettings): void =>
  accountStorage.setItem(KEY, JSON.stringify(settings))

/** Written by earlier versions alone. What their authors kept from the model stays so. */
export function readRewritePrivacy(): RewritePrivacy {
  const stored = parsedJson(accountStorage.getItem('quillVane_privacy_settings') ?? '')
  const off = REWRITE_PRIVACY.filter((name) => isRecord(stored) && stored[name] === false)
  return Object.fromEntries(off.map((name) => [name, false]))
}
