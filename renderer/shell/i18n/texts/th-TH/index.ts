/*
 * Joins the Thai sections into one flat object, the default export of this folder. Each section is
 * imported as a value and spread once when the module loads, so a new section needs both an import
 * and a spread here. Lookups then need only the full key, not the section it came from.
 */
import { account } from './account.ts'
import { assets } from './assets.ts'
import { auth } from './auth.ts'
import { chapterReport } from './chapter-report.ts'
import { common } from './common.ts'
import { dashboard } from './dashboard.ts'
import { device } from './device.ts'
import { editor } from './editor.ts'
import { exportNovel } from './export-novel.ts'
import { genres } from './genres.ts'
import { guide } from './guide.ts'
import { importNovel } from './import-novel.ts'
import { media } from './media.ts'
import { nav } from './nav.ts'
import { notes } from './notes.ts'
import { notifications } from './notifications.ts'
import { novel } from './novel.ts'
import { onboarding } from './onboarding.ts'
import { revisions } from './revisions.ts'
import { rewriting } from './rewriting.ts'
import { settings } from './settings.ts'
import { shortcuts } from './shortcuts.ts'
import { sync } from './sync.ts'
import { textLint } from './text-lint.ts'
import { trash } from './trash.ts'
import { updates } from './updates.ts'
import { voice } from './voice.ts'

/**
 * Order matters only for a key present in two sections: the later spread wins, and TypeScript does
 * not report the clash. For example, an assets.batch.nextPage added to assets would replace the
 * one from common.
 */
export default {
  ...common,
  ...account,
  ...nav,
  ...notifications,
  ...notes,
  ...settings,
  ...device,
  ...genres,
  ...dashboard,
  ...novel,
  ...importNovel,
  ...exportNovel,
  ...editor,
  ...chapterReport,
  ...revisions,
  ...rewriting,
  ...assets,
  ...textLint,
  ...trash,
  ...sync,
  ...media,
  ...auth,
  ...onboarding,
  ...shortcuts,
  ...updates,
  ...guide,
  ...voice,
}
