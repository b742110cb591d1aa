import { IPC_ERROR_TOKENS, type RefusalReason, type StorageTrouble } from '../../../shared/requests/index.ts'
import type { MessageKey, MessageValues } from '../i18n/translate.ts'

type IpcErrorKind =
  | 'auth'
  | 'network'
  | 'rateLimited'
  | 'notFound'
  | 'conflict'
  | 'validation'
  | 'provider'
  | 'storage'
  | 'server'

export interface IpcErrorDescription {
  kind: IpcErrorKind
  messageKey: MessageKey
  retryable: boolean
  needsSignIn: boolean
}

const describe = (kind: Exclude<IpcErrorKind, 'storage'>, retryable = false): IpcErrorDescription => ({
  kind,
  messageKey: `common.error.${kind}`,
  retryable,
  needsSignIn: kind === 'auth',
})

const AUTH = describe('auth')
const SERVER = describe('server', true)
const BY_TOKEN: Record<string, IpcErrorDescription> = {
  [IPC_ERROR_TOKENS.unauthenticated]: AUTH,
  SIGN_IN_REQUIRED: AUTH,
  ACCOUNT_CONTEXT_EXPIRED: AUTH,
  [IPC_ERROR_TOKENS.network]: describe('network', true),
  [IPC_ERROR_TOKENS.rateLimited]: describe('rateLimited'),
  [IPC_ERROR_TOKENS.notFound]: describe('notFound'),
  [IPC_ERROR_TOKENS.conflict]: describe('conflict'),
  [IPC_ERROR_TOKENS.validation]: describe('validation'),
  [IPC_ERROR_TOKENS.provider]: describe('provider', true),
  [IPC_ERROR_TOKENS.server]: SERVER,
}

/** What the author can do something about. */
const BY_STORAGE: Partial<Record<StorageTrouble, MessageKey>> = {
  full: 'common.error.diskFull',
  'read-only': 'common.error.diskReadOnly',
}

const REFUSALS: Record<RefusalReason, MessageKey> = {
  gone: 'common.error.notFound',
  novel_in_trash: 'common.refusal.novelInTrash',
  needs_words: 'common.refusal.needsWords',
  too_long: 'common.refusal.tooLong',
  related_to_itself: 'common.refusal.relatedToItself',
  circular_order: 'common.refusal.circularOrder',
  memory_too_long: 'common.refusal.memoryTooLong',
  memories_full: 'common.refusal.memoriesFull',
  key_unfit: 'common.refusal.keyUnfit',
  needs_links: 'common.refusal.needsLinks',
  text_awaited: 'common.refusal.textAwaited',
  image_model_required: 'ai.assistant.images.modelRequired',
  several_references: 'ai.assistant.composer.severalReferences',
  name_reserved: 'settings.skills.refused.nameReserved',
  name_always_on: 'settings.skills.refused.nameAlwaysOn',
  no_trigger: 'settings.skills.refused.noTrigger',
  budget_full: 'settings.skills.refused.budgetFull',
  catalogue_full: 'settings.skills.refused.catalogueFull',
  not_own: 'settings.skills.refused.notOwn',
  marketplace_text: 'settings.skills.refused.marketplaceText',
  built_in_text: 'settings.skills.refused.builtInText',
  protected: 'settings.skills.refused.protected',
  text_changed: 'settings.skills.refused.textChanged',
  listing_unfit: 'settings.skills.refused.listingUnfit',
  foreign_text: 'settings.skills.refused.foreignText',
  novel_gone: 'common.refusal.novelGone',
  plan_changed: 'common.refusal.planChanged',
  template_unfit: 'common.refusal.templateUnfit',
  skill_not_usable: 'common.refusal.skillNotUsable',
}

/** The rule that an author ran into, in words for them; undefined when something else went wrong. */
export function describeRefusal(error: unknown): { key: MessageKey; values: MessageValues } | undefined {
  const { details } = (error ?? {}) as { details?: MessageValues & { reason?: string } }
  const { reason = '' } = details ?? {}
  return Object.hasOwn(REFUSALS, reason)
    ? { key: REFUSALS[reason as RefusalReason], values: details! }
    : undefined
}

/** What a page shows for a failed request. The message tells the kind, not the code; the details what the disk refuses. */
export function describeIpcError(error: unknown): IpcErrorDescription {
  const { storage } = (error as { details?: { storage?: StorageTrouble } } | undefined)?.details ?? {}
  const messageKey = storage && BY_STORAGE[storage]
  if (messageKey) return { kind: 'storage', messageKey, retryable: true, needsSignIn: false }
  const message = error instanceof Error ? error.message : ''
  if (Object.hasOwn(BY_TOKEN, message)) return BY_TOKEN[message]!
  return /\bunauthenticated\b/i.test(message) ? AUTH : SERVER
}

/** For a page that knows better than the main process what to say of a failure. */
export const errorForAuthor = (text: string): Error => Object.assign(new Error(text), { forAuthor: true })

/** The message's own text where the main process wrote it for the author, else undefined. */
export function authorFacingText(error: unknown): string | undefined {
  const isForAuthor = error instanceof Error && 'forAuthor' in error && error.forAuthor === true
  return isForAuthor ? error.message : undefined
}

/** The described key; for a failure that says nothing of its own, the caller's words for what did not work. */
export function actionErrorKey(error: unknown, fallback: MessageKey): MessageKey {
  const { kind, messageKey } = describeIpcError(error)
  return kind === 'server' ? fallback : messageKey
}

/**
 * The main process tells in its log what it could not do. Whatever else fails is a fault of the page, and while the author reads
 * that something did not work, only the page's console can say why.
 */
export function tellPageFault(place: string, error: unknown): void {
  const isToldElsewhere = error instanceof Error && ('code' in error || 'forAuthor' in error)
  if (!isToldElsewhere) console.error(`[page] ${place} has failed`, error)
}
