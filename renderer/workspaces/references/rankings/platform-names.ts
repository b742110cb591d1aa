import { SUBMISSION_PLATFORMS } from '../../../../shared/novel/index.ts'
import type { MessageKey, Translate } from '../../../shell/index.ts'

/** Those that the program knows from exports, too. */
const platformNames: Partial<Record<string, MessageKey>> = Object.fromEntries(
  SUBMISSION_PLATFORMS.map((id) => [id, `novel.export.platform.${id}`]),
)

/** Any other is called what its charts call it. */
export function platformName(platform: string, t: Translate): string {
  const key = platformNames[platform]
  return key ? t(key) : platform
}
