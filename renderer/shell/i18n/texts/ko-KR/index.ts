/*
 * Merges Korean text sections into one flat object, the default export.
 */
import { common } from './common.ts'
import { account } from './account.ts'
import { nav } from './nav.ts'
import { notifications } from './notifications.ts'
import { settings } from './settings.ts'
import { genres } from './genres.ts'
import { dashboard } from './dashboard.ts'
import { novel } from './novel.ts'
import { importNovel } from './import-novel.ts'
import { exportNovel } from './export-novel.ts'
import { editor } from './editor.ts'
import { revisions } from './revisions.ts'
import { assets } from './assets.ts'
import { trash } from './trash.ts'
import { media } from './media.ts'
import { auth } from './auth.ts'
import { onboarding } from './onboarding.ts'
import { shortcuts } from './shortcuts.ts'

/**
 * Spread order matters: if two sections hold the same key, the later one wins. A section needs
 * both its import and its spread to take part; device, guide, notes, sync and voice are not in
 * this object.
 */
export default {
  ...common,
  ...account,
  ...nav,
  ...notifications,
  ...settings,
  ...genres,
  ...dashboard,
  ...novel,
  ...importNovel,
  ...exportNovel,
  ...editor,
  ...revisions,
  ...assets,
  ...trash,
  ...media,
  ...auth,
  ...onboarding,
  ...shortcuts,
}
