/*
 * Puts the state of a chapter's saving into words, once for the disk and once for the cloud. Each
 * function asks its questions in a fixed order and answers with the first that applies, so moving
 * a line changes what the author is told. Both give a tone beside the text, by which the footer
 * picks signs and colours, and both write times through `clockTime`. Neither keeps any state.
 */
import type { ChapterSyncStatus, SyncFailureKind } from '../../../../../shared/sync/chapter-sync-status.ts'
import type { Saving } from '../../../../editor/index.ts'
import type { Language, StatusTone, Translate } from '../../../../shell/index.ts'

/**
 * Keyed by the kinds of storage trouble; the lookup in `describeSave` has no fallback for a kind
 * that is missing here.
 */
const ADVICE = {
  full: 'editor.footer.diskFull',
  'read-only': 'editor.footer.diskReadOnly',
  damaged: 'editor.footer.dataDamaged',
} as const

/** "Saved" means that the disk has it. */
export function describeSave(
  {
    saveState,
    recoveryRequired,
    storageTrouble,
    lastLocalSaveAt,
  }: Pick<Saving, 'saveState' | 'recoveryRequired' | 'storageTrouble' | 'lastLocalSaveAt'>,
  t: Translate,
  lang: Language,
): { tone: StatusTone; text: string } {
  if (saveState === 'saving') return { tone: 'working', text: t('editor.footer.saving') }
  if (saveState === 'error') {
    // A named trouble wins over the general advice. With neither, this is false or undefined and
    // the failure is reported without advice.
    const known = storageTrouble
      ? ADVICE[storageTrouble]
      : recoveryRequired && 'editor.footer.recoveryRequired'
    const error = known ? t(known) : ''
    // An empty `error` can leave a space at the end of the sentence, which `trim` takes away.
    return { tone: 'error', text: t('editor.footer.saveFailed', { error }).trim() }
  }
  if (saveState === 'overdue') return { tone: 'warning', text: t('editor.footer.localNotSaved') }
  // An earlier save does not count once something has been typed since. Without any time there is
  // nothing to show, so even `idle` then reads as not saved.
  if (saveState === 'dirty' || lastLocalSaveAt === null) {
    return { tone: 'neutral', text: t('editor.footer.localNotSaved') }
  }
  return {
    tone: 'success',
    text: t('editor.footer.localSavedAt', { time: clockTime(lastLocalSaveAt, lang) }),
  }
}

/**
 * `h23` keeps midnight at 00:00 and shows the evening as 21:07, also in languages that usually
 * count to twelve.
 */
const clockTime = (at: number, lang: Language): string =>
  new Date(at).toLocaleTimeString(lang, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })

type CloudStatus = Pick<
  ChapterSyncStatus,
  'cloudSyncEnabled' | 'loggedIn' | 'syncFailure' | 'pendingPushCount' | 'lastSyncedAt'
>

/** The cloud takes nothing more of it until its author does something. */
const REFUSALS: readonly SyncFailureKind[] = ['payload-limit', 'invalid', 'permission']

interface SyncLine {
  tone: StatusTone
  text: string
  /** Nothing is sent at all. */
  isOff?: boolean
}

/**
 * "Synced" means that the cloud has all that was written here, and this computer all that others wrote. Whatever has failed
 * leaves that open.
 */
export function describeSync(status: CloudStatus | null, t: Translate, lang: Language): SyncLine {
  if (!status) return { tone: 'neutral', text: t('sync.health.state.unconfirmed') }
  const { cloudSyncEnabled, loggedIn, syncFailure, pendingPushCount, lastSyncedAt } = status
  // Asked before the sign-in: whoever has turned the cloud off is told that, signed in or not.
  if (!cloudSyncEnabled) return { tone: 'neutral', text: t('editor.footer.cloudDisabled'), isOff: true }
  if (!loggedIn) return { tone: 'neutral', text: t('editor.footer.cloudSignedOut'), isOff: true }
  // Comes before the pending changes, or a failed sync with two changes waiting would look as if
  // it were still at work.
  if (syncFailure) {
    const { failure } = syncFailure
    return {
      tone: REFUSALS.includes(failure) ? 'error' : 'warning',
      text: t(`editor.footer.cloudFailure.${failure}`),
    }
  }
  if (pendingPushCount > 0) return { tone: 'working', text: t('sync.health.working') }
  // Nothing is waiting and nothing has failed, but there has been no sync whose time could be
  // named.
  if (lastSyncedAt === null) return { tone: 'neutral', text: t('editor.footer.cloudReady') }
  return {
    tone: 'success',
    text: t('editor.footer.cloudSyncedAt', { time: clockTime(lastSyncedAt, lang) }),
  }
}
