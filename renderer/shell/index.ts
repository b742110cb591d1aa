// What every workspace stands on: the line to the main process, the account, texts, stores and shared pieces.
export { cn } from './cn.ts'
export { AppErrorFallback, ErrorBoundary } from './error-boundary.tsx'
export { type LateView, lateView, useSettledViews } from './late-view.tsx'
export { quillVane } from './quill-vane.ts'
export { SharedUiProvider } from './shared-ui-provider.tsx'
export { drawAside, keepStillWhileTyping } from './keep-still.ts'
export { ignoreStrayClicks } from './stray-clicks.ts'
export { applyStoredTheme, getStoredTheme, saveTheme, type ThemeChoice, themeOptions } from './theme.ts'
export { AccountAccessGate } from './account/account-access-gate.tsx'
export { accountStorage, captureAccountStorage, selectAccountStorage } from './account/account-storage.ts'
export { useAccountStore } from './account/account-store.ts'
export { AuthModal } from './account/auth-modal.tsx'
export { requireSignedInAccount, useAuthStore } from './account/auth-store.ts'
export {
  flushEditorsForUpdate,
  registerEditorSave,
  registerLastWords,
  settleEditors,
} from './account/editor-saves.ts'
export { LinkedLoginMethods } from './account/linked-login-methods.tsx'
export { LostSessionNotice } from './account/lost-session-notice.tsx'
export { SignInRequired } from './account/sign-in-required.tsx'
export { type ChapterArrangement, chaptersInOrder, filterChapters } from './chapters/arrange-chapters.ts'
export { listRows, type TreeRow } from './chapters/tree-rows.ts'
export { rowIndexOf, useRowKeys } from './chapters/use-row-keys.ts'
export {
  loadContentsAhead,
  useChapterLengths,
  useChapterTitles,
  useNovelContents,
} from './chapters/use-novel-contents.ts'
export { useWorkspaceSnapshot } from './chapters/use-workspace-snapshot.ts'
export { ChapterClosureBanner } from './banners/raised-banner.tsx'
export { useSaveBeforeClosing } from './closing/use-save-before-closing.ts'
export { createLatestOnlyFetcher } from './data/latest-only.ts'
export { useAction } from './data/use-action.ts'
export { useIsMounted } from './data/use-is-mounted.ts'
export { useIsPainted } from './data/use-is-painted.ts'
export { useHomeSnapshot } from './data/use-home-snapshot.ts'
export { type ChangeSignal, type Read, useRead } from './data/use-read.ts'
export { useSettled } from './data/use-settled.ts'
export { RESET_BUSY_COPY_KEYS } from './device/active-work.ts'
export { useLocalDataResetStore } from './device/reset-store.ts'
export { TerminalOverlay } from './device/terminal-overlay.tsx'
export {
  actionErrorKey,
  authorFacingText,
  describeIpcError,
  describeRefusal,
  errorForAuthor,
} from './errors/describe-error.ts'
export { describeModelFailure } from './errors/describe-model-failure.ts'
export { PageFrame, PageHead } from './frame/page-frame.tsx'
export { Avatar } from './frame/account/avatar.tsx'
export { AppFrame } from './frame/app-frame.tsx'
export {
  type GuideIntent,
  useGuideNavigation,
  useGuideNavigationStore,
  useGuideViewIntent,
} from './frame/navigation/guide-navigation.ts'
export { useOpenProjectArtifact } from './frame/navigation/open-project-artifact.ts'
export { PROJECT_PATH, useProjectNavigation } from './frame/navigation/use-project-navigation.ts'
export { useMainContentWidth } from './frame/panes/main-content-width.ts'
export { PaneResizeHandle, previewWidth } from './frame/panes/pane-resize-handle.tsx'
export { ASSISTANT_RAIL, DOCK, MINIMUM_MAIN_WIDTH, usePaneWidthsStore } from './frame/panes/pane-widths.ts'
export { formatBytes } from './i18n/format-bytes.ts'
export { getLanguage, type Language, LANGUAGES, toContentLocale } from './i18n/languages.ts'
export { loadAssistantTexts, loadLanguage, type MessageKey, translate } from './i18n/translate.ts'
export { type Translate, useTranslation } from './i18n/use-translation.ts'
export { findTourTarget, TOUR_TARGETS, type TourTarget } from './frame/tour-targets.ts'
export { pictureErrorKey } from './media/picture-error.ts'
export { isComplianceCategory, lintCategoryLabelKey } from './lint/lint-categories.ts'
export { type LintHostStatus, type LintOccurrence, useLintLensStore } from './lint/lint-lens-store.ts'
export { displayAssistantText } from './markdown/internal-addresses.ts'
export { markdownComponents, MarkdownLink } from './markdown/elements.tsx'
export { GrowingMarkdown, InlineMarkdown, Markdown } from './markdown/markdown.tsx'
export { NotificationRow } from './notifications/notification-row.tsx'
export { outcomeKeys, reasonKeys } from './notifications/outcomes.ts'
export { NOTIFICATION_CHANGES, useNotificationPage } from './notifications/use-notification-page.ts'
export {
  formatNotificationTime,
  isAuthorsTitle,
  useNotificationTitle,
} from './notifications/use-notification-title.ts'
export { observeSeen, useVisibleNotification } from './notifications/use-visible-notification.ts'
export { chapterInColumns, chapterName, chapterNumber } from './novel/chapter-name.ts'
export { calendarParts, formatFriendlyDate, formatMoment, twoDigits } from './novel/dates.ts'
export { describeDay } from './novel/describe-day.ts'
export { genreOptions } from './novel/genre-options.ts'
export { displayNetWordCount } from './novel/net-word-count.ts'
export { type ApprovedChange, onApproved, showApproved } from './novel/approved-passage.ts'
export { type MentionJumpHint, noteMention, notePlace, takePlaceNote } from './novel/place-note.ts'
export { PROJECT_LANGUAGE_OPTIONS } from './novel/project-language-options.ts'
export {
  readManuscript,
  type ReadManuscript,
  type UnreadableManuscript,
  UnreadableManuscriptError,
} from './novel/read-manuscript.ts'
export { TextAroundName } from './novel/text-around-name.tsx'
export { findChapterWrittenLast } from './novel/written-last.ts'
export { TrashedNovelNotice, useMissingNovel } from './novel/trashed-novel-notice.tsx'
export { useClock } from './novel/use-clock.ts'
export { lengthKey, lengthUnit, useLength } from './novel/use-length.ts'
export { useNovel } from './novel/use-novel.ts'
export {
  excerptOf,
  pairParagraphs,
  PROSE_PARAGRAPH,
  ProseDiff,
  type ProseDiffPlace,
  ProseParagraph,
  useProseRows,
} from './prose-diff/index.ts'
export { BookCover } from './shared-ui/book-cover/book-cover.tsx'
export { CopyButton } from './shared-ui/copy-button.tsx'
export { ConfirmDialog } from './shared-ui/dialogs/confirm-dialog.tsx'
export { Modal } from './shared-ui/dialogs/modal.tsx'
export { TaskDialog } from './shared-ui/dialogs/task-dialog.tsx'
export { useLeaving } from './shared-ui/dialogs/use-leaving.tsx'
export { FileButton } from './shared-ui/file-button.tsx'
export { FieldLabel } from './shared-ui/field-label.tsx'
export { indexRow } from './shared-ui/index-row.ts'
export { Pagination, WorkspacePagination } from './shared-ui/pagination/pagination.tsx'
export { SceneTransition } from './shared-ui/scene-transition.tsx'
export {
  RequiredChoice,
  RequiredFields,
  RequiredInput,
  RequiredTextarea,
  useRequired,
} from './shared-ui/required-field.tsx'
export { SearchInput } from './shared-ui/search-input.tsx'
export { renderOption, Selector } from './shared-ui/selector.tsx'
export { Delayed } from './shared-ui/states/delayed.tsx'
export { ErrorState } from './shared-ui/states/error-state.tsx'
export { GreyLines } from './shared-ui/states/grey-lines.tsx'
export { LoadingState } from './shared-ui/states/loading-state.tsx'
export { StatusMessage, type StatusTone } from './shared-ui/states/status-message.tsx'
export { Tabs, TabsList, TabsPanel } from './shared-ui/tabs.tsx'
export { hidesNews, Textarea } from './shared-ui/textarea.tsx'
export { AnchoredTooltip } from './shared-ui/tooltips/anchored-tooltip.tsx'
export { TooltipSurface } from './shared-ui/tooltips/tooltip-surface.tsx'
export { Tooltip } from './shared-ui/tooltips/tooltip.tsx'
export { usePicture } from './shared-ui/book-cover/use-picture.ts'
export { eventToChord, formatChord, isApartFromTyping } from './shortcuts/chord.ts'
export { CommandPalette } from './shortcuts/command-palette.tsx'
export {
  COMMAND_DEFAULTS,
  COMMAND_SCOPES,
  COMMANDS,
  effectiveBinding,
  SCOPE_LABEL_KEYS,
} from './shortcuts/commands.ts'
export { isDialogOpen } from './shortcuts/palette-store.ts'
export { PALETTE_CHORD, useGlobalShortcuts } from './shortcuts/shortcuts-store.ts'
export { useCommandHandler, useRegisteredCommand } from './shortcuts/use-command-handler.ts'
export { useAppModalsStore } from './stores/app-modals-store.ts'
export { useAppPreferencesStore } from './stores/app-preferences-store.ts'
export { useAppStore } from './stores/app-store.ts'
export { DailyGoalInput } from './stores/daily-goal-input.tsx'
export { OnboardingFlow } from './account/onboarding-flow.tsx'
export { UpdateInstallFeedback } from './updates/install-feedback.tsx'
export { ReleaseNotesBody, ReleaseNotesMarkdown, useReleaseNotes } from './updates/release-notes.tsx'
export { useUpdateStore } from './updates/update-store.ts'
export { RestoredNotice } from './unsaved/restored-notice.tsx'
export {
  dropUnsaved,
  handOverUnsaved,
  keepUnsaved,
  type OwnUnsaved,
  ownUnsaved,
  readUnsaved,
  unsavedKeys,
} from './unsaved/unsaved-texts.ts'
export { isConflict, type UnsavedForm, useUnsavedForm } from './unsaved/use-unsaved-form.ts'
export { watchOtherWindows } from './unsaved/written-elsewhere.ts'
export { useSyncHealthStore } from './sync/sync-health-store.ts'
export { CloudSyncCard } from './sync/cloud-sync-card.tsx'
export { type CloudSyncNudge, useCloudSyncNudge } from './sync/use-cloud-sync-nudge.ts'
export { HostedBatch, useHostedBatch, useProjectHostedBatch } from './hosted-batches/late-batch.tsx'
export { useBatchSummary } from './hosted-batches/use-batch-summary.ts'
export {
  type CandidateBatch,
  GenerationCandidateBatchController,
  hasWords,
} from './versions/candidate-batch.ts'
export { planGenerationBatch } from './versions/plan-batch.ts'
export { VersionPager } from './versions/version-pager.tsx'
