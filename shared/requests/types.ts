/*
 * Maps a request's key to the types of what it takes and what it answers. The interfaces of all
 * subjects are merged into one, and two exported types look a key up in it, one for each
 * direction. The imports are types alone, so nothing of this remains at run time. Since one
 * interface extends them all, two subjects that give the same key different types don't compile.
 */
import type { SignInRequests } from '../account/requests.ts'
import type { AssistantRequests } from '../assistant/requests.ts'
import type { DeviceRequests } from '../device/index.ts'
import type { ChapterDocumentRequests } from '../document/requests.ts'
import type { LintRequests } from '../lint/index.ts'
import type { MediaRequests } from '../media/index.ts'
import type { ModelRequests } from '../models/requests.ts'
import type { NotificationRequests } from '../notifications/requests.ts'
import type { NovelFileRequests, NovelRequests } from '../novel/index.ts'
import type { AppPreferencesRequests } from '../preferences/requests.ts'
import type {
  BookRequests,
  LibraryRequests,
  OfficialBookRequests,
  RankingRequests,
  ReportRequests,
} from '../research/index.ts'
import type { ReviewRequests } from '../review/index.ts'
import type { RewritingRequests } from '../rewriting/index.ts'
import type { SkillRequests } from '../skills/index.ts'
import type {
  AssetRequests,
  LedgerRequests,
  MemoryRequests,
  PlotlineRequests,
  TimelineRequests,
} from '../story/index.ts'
import type { SubagentRequests } from '../subagents/index.ts'
import type { SyncRequests } from '../sync/health.ts'
import type { HostedBatchRequests } from '../sync/hosted-batches.ts'
import type { TemplateRequests } from '../templates/index.ts'
import type { UpdateRequests } from '../updates/index.ts'
import type { VoiceRequests } from '../voice/requests.ts'
import type { AccountRequests } from './account.ts'
import type { RequestKey } from './table.ts'
import type { UnsavedTextRequests } from './unsaved.ts'

/** The input and the result of every request whose subject is built; each subject adds its interface here. */
interface RequestTypes
  extends
    AccountRequests,
    SignInRequests,
    DeviceRequests,
    AppPreferencesRequests,
    UnsavedTextRequests,
    NovelRequests,
    NovelFileRequests,
    ChapterDocumentRequests,
    MediaRequests,
    NotificationRequests,
    ModelRequests,
    AssistantRequests,
    AssetRequests,
    LedgerRequests,
    PlotlineRequests,
    TimelineRequests,
    MemoryRequests,
    SkillRequests,
    TemplateRequests,
    ReportRequests,
    LibraryRequests,
    RankingRequests,
    OfficialBookRequests,
    LintRequests,
    ReviewRequests,
    BookRequests,
    RewritingRequests,
    SubagentRequests,
    SyncRequests,
    HostedBatchRequests,
    UpdateRequests,
    VoiceRequests {}

/**
 * A key that the table has but no subject describes yet still compiles: both its sides are
 * unknown, so whoever uses its result has to narrow it first. `unsavedTextKeep`, which is
 * described, takes `{ texts: UnsavedText[] }` and answers void.
 */
type TypesOf<K extends RequestKey> = K extends keyof RequestTypes
  ? RequestTypes[K]
  : { input: unknown; result: unknown }

/**
 * For a union of keys this is the union of their inputs, and one undescribed key among them makes
 * the whole of it unknown.
 */
export type RequestInput<K extends RequestKey> = TypesOf<K>['input']
export type RequestResult<K extends RequestKey> = TypesOf<K>['result']
