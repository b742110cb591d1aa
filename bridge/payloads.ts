/*
 * Decides, for each push channel, what a page may hear. The api walks `PAYLOADS`, takes the member
 * name for the same key from `PUSHES` and subscribes with the check found here, so a key must
 * exist in both tables. A check that answers `REJECTED` silences the push, while a signal answers
 * `undefined` and gets through. Allowed words mostly come from the shared modules, so a word added
 * there is accepted here as well.
 */
import { PITCH_BRIEF_SECTION_KEYS } from '../shared/assistant/pitch-brief.ts'
import { FREEZE_REASONS } from '../shared/device/index.ts'
import { DATA_KINDS } from '../shared/requests/data-change.ts'
import {
  type ChapterSyncStatus,
  CLOUD_LIFECYCLES,
  CLOUD_SYNC_MODES,
  SYNC_BLOCKED_REASONS,
  SYNC_FAILURES,
} from '../shared/sync/chapter-sync-status.ts'
import { VOICE_ERROR_REASONS, type VoiceState } from '../shared/voice/voice-state.ts'
import {
  bytes,
  type Check,
  count,
  countUpTo,
  filledText,
  flag,
  listOf,
  number,
  oneOf,
  orNull,
  otherwise,
  positive,
  record,
  REJECTED,
  text,
} from './checks.ts'

/** A signal: whatever came with it is not for the page. */
const signal: Check<void> = () => undefined

/**
 * One bad field drops the whole status, also inside `syncFailure`, which is either null or a
 * complete record: an `attempt` of 1.5 is refused. `pendingPushCount` takes fractions but nothing
 * below zero.
 */
const chapterSyncStatus: Check<ChapterSyncStatus> = record({
  chapterId: filledText,
  syncFailure: orNull(
    record({
      failure: oneOf(SYNC_FAILURES),
      attempt: count,
      lastAttemptAt: positive,
      lastSuccessAt: orNull(positive),
      retryAt: orNull(positive),
      unresolvedCount: count,
    }),
  ),
  cloudSyncEnabled: flag,
  loggedIn: flag,
  lastLocalSaveAt: orNull(positive),
  lastSyncedAt: orNull(positive),
  pendingPushCount: positive,
  cloudSyncMode: oneOf(CLOUD_SYNC_MODES),
  cloudLifecycle: oneOf(CLOUD_LIFECYCLES),
  blockedReason: orNull(oneOf(SYNC_BLOCKED_REASONS)),
  retentionExpiresAt: orNull(positive),
})

/**
 * Nullable fields must still be present, since a missing one arrives as `undefined` and fails.
 * `title` may not be empty, whereas the nullable texts may; the times take any finite number, even
 * a negative one.
 */
const assistantSession = record({
  id: filledText,
  scopeType: oneOf(['global', 'project']),
  projectId: orNull(text),
  title: filledText,
  titleProvenance: oneOf(['provisional', 'generated', 'manual']),
  titleGenerationAttempts: countUpTo(3),
  latestSummary: orNull(text),
  lastWords: orNull(text),
  contextUsagePending: flag,
  latestMarkerMessageId: orNull(text),
  summaryCoversUntilMessageId: orNull(text),
  createdAt: number,
  updatedAt: number,
  pinnedAt: orNull(number),
  modelProviderId: orNull(text),
  modelId: orNull(text),
})

/**
 * `displayName` may be missing: `undefined` is turned into null before the check, so the page
 * finds either a text or null. Any other type rejects the label and with it the whole list.
 */
const skillLabels = listOf(
  record({ id: filledText, name: filledText, displayName: (value) => orNull(text)(value ?? null) }),
)

/**
 * Tries the phases that stand alone first, then the error phase, which needs a known reason. `{
 * phase: 'listening', reason: 'x' }` passes without its reason; `{ phase: 'error' }` fails both
 * ways and is left to the fallback in `PAYLOADS`.
 */
const knownVoiceState: Check<VoiceState> = (value) => {
  const plain = record({ phase: oneOf(['idle', 'preparing-model', 'listening']) })(value)
  return plain === REJECTED
    ? record({ phase: oneOf(['error']), reason: oneOf(VOICE_ERROR_REASONS) })(value)
    : plain
}

/** What each push member hands to its listener. */
export const PAYLOADS = {
  authAccountChanging: record({ requestId: filledText }),
  updatePrepareEditors: record({
    requestId: filledText,
    phase: oneOf(['prepare', 'freeze', 'save', 'resume']),
    reason: oneOf(FREEZE_REASONS),
  }),
  updateEvent: record({ type: oneOf(['state']), state: (value: unknown) => value }),
  notificationChanged: signal,
  dataChanged: record({ projectId: orNull(filledText), kinds: listOf(oneOf(DATA_KINDS)) }),
  modelProvidersChanged: signal,
  rankingsChanged: signal,
  chapterYjsDocEvent: record({ chapterId: filledText, updateBytes: bytes }),
  chapterYjsDocClosed: record({ chapterId: filledText, reason: filledText }),
  chapterYjsSyncStatus: chapterSyncStatus,
  consistencyFindingsUpdated: record({
    projectId: filledText,
    chapterId: filledText,
    reviewInputHash: filledText,
  }),
  aiAssistantSessionUpdated: record({ session: assistantSession }),
  aiAssistantRunSummariesChanged: signal,
  aiAssistantActivePlanChanged: record({ sessionId: filledText, batchId: orNull(filledText) }),
  pitchBriefUpdated: record({
    sessionId: filledText,
    sections: listOf(record({ key: oneOf(PITCH_BRIEF_SECTION_KEYS), version: count })),
  }),
  marketplaceTakedownApplied: record({
    quarantined: skillLabels,
    detached: skillLabels,
    released: skillLabels,
  }),
  // Never dropped: a control that waits for the voice engine must learn that something went wrong.
  voiceState: otherwise<VoiceState>(knownVoiceState, { phase: 'error', reason: 'crashed' }),
  voiceTranscript: record({ text, final: flag }),
  voiceLevel: record({ rms: number }),
} satisfies Record<string, Check<unknown>>
