import { auth } from './auth.ts'
import { common } from './common.ts'
import { account } from './account.ts'
import { dashboard } from './dashboard.ts'
import { editor } from './editor.ts'
import { genres } from './genres.ts'
import { media } from './media.ts'
import { nav } from './nav.ts'
import { notifications } from './notifications.ts'
import { novel } from './novel.ts'
import { onboarding } from './onboarding.ts'
import { settings } from './settings.ts'
import { shortcuts } from './shortcuts.ts'

// A key that stands in two sections takes the text of the later one.
export default {
  ...common,
  ...auth,
  ...account,
  ...editor,
  ...genres,
  ...dashboard,
  ...novel,
  ...media,
  ...nav,
  ...notifications,
  ...onboarding,
  ...settings,
  ...shortcuts,
}
