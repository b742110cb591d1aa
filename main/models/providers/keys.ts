import type { Secrets } from '../../../desktop/index.ts'
import { AppIpcError, refusal } from '../../ipc/index.ts'
import { type Connection, type Env, readSetting, SETTING_KEYS, writeSetting } from '../../runtime/index.ts'

type Sealing = Pick<Secrets, 'encrypt' | 'decrypt'>
let secrets: Sealing | undefined

/** Where the keys of the author's own providers are sealed; handed over once, while the program starts. */
export function sealKeysWith(given: Sealing): void {
  secrets = given
}

/** What a provider's row says of its key. A key is never handed out for another server than it was entered for. */
export interface KeyBinding {
  apiKeyRef: string | null
  credentialOrigin: string | null
  baseUrlOrigin: string | null
}

/** Null for none. Many providers show an earlier key with dots in its middle, and no header can hold those. */
export function enteredKey(apiKey = ''): string | null {
  const key = apiKey.trim()
  if (/[^\x21-\x7e]/.test(key)) throw refusal('key_unfit', 'No request can hold this API Key.')
  return key || null
}

/** Answers the reference under which the key can be read again. */
export function storeApiKey(connection: Connection, apiKey: string, env: Env): string {
  const key = enteredKey(apiKey)
  if (!key) throw new AppIpcError('VALIDATION_FAILED', 'API Key is required.')
  if (!canSeal()) throw new AppIpcError('KEY_STORE_LOCKED', 'System secure storage is unavailable.')
  const ref = SETTING_KEYS.providerKeyPrefix + env.uuid()
  const encrypted = Buffer.from(secrets!.encrypt(key)).toString('base64')
  writeSetting(connection, ref, { v: 1, encrypted }, env)
  return ref
}

export function deleteApiKey(connection: Connection, ref: string | null): void {
  if (ref) connection.prepare('DELETE FROM user_settings WHERE key = ?').run(ref)
}

/**
 * True also while the key store is locked: the key is there, and nobody should type it again. One that no key opens is none.
 */
export function hasBoundApiKey(connection: Connection, binding: KeyBinding): boolean {
  try {
    return readBoundApiKey(connection, binding) !== null
  } catch {
    return true
  }
}

/** Null when there is no key, or one that can't be read any more. A locked key store is an error that says so. */
export function readBoundApiKey(connection: Connection, binding: KeyBinding): string | null {
  const sealed = readSealedKey(connection, binding)
  if (!sealed) return null
  try {
    return secrets!.decrypt(Buffer.from(sealed, 'base64'))
  } catch {
    if (canSeal()) return null
    throw new AppIpcError('KEY_STORE_LOCKED', 'System secure storage is locked.')
  }
}

function readSealedKey(connection: Connection, binding: KeyBinding): string | undefined {
  const { apiKeyRef, credentialOrigin, baseUrlOrigin } = binding
  if (!apiKeyRef || !credentialOrigin || credentialOrigin !== baseUrlOrigin) return undefined
  const stored = readSetting(connection, apiKeyRef) as { v?: unknown; encrypted?: unknown } | null | undefined
  return stored?.v === 1 && typeof stored.encrypted === 'string' ? stored.encrypted : undefined
}

function canSeal(): boolean {
  try {
    return secrets?.encrypt('') !== undefined
  } catch {
    return false
  }
}
