import { assistantSubsystem } from './assistant/index.ts'
import { modelsSubsystem } from './models/index.ts'
import { novelSubsystem } from './novel/index.ts'
import { researchSubsystem } from './research/index.ts'
import { reviewSubsystem } from './review/index.ts'
import { rewritingSubsystem } from './rewriting/index.ts'
import type { Subsystem } from './runtime/index.ts'
import { shellSubsystem } from './shell/index.ts'
import { skillsSubsystem } from './skills/index.ts'
import { storySubsystem } from './story/index.ts'
import { subagentsSubsystem } from './subagents/index.ts'
import { syncSubsystem } from './sync/index.ts'
import { templatesSubsystem } from './templates/index.ts'
import { toolsSubsystem } from './tools/index.ts'
import { webSubsystem } from './web/index.ts'

/** The subjects that the program is made of. A new one adds its folder and a line here. */
export const subsystems: readonly Subsystem[] = [
  shellSubsystem,
  novelSubsystem,
  storySubsystem,
  skillsSubsystem,
  templatesSubsystem,
  modelsSubsystem,
  assistantSubsystem,
  toolsSubsystem,
  rewritingSubsystem,
  researchSubsystem,
  webSubsystem,
  subagentsSubsystem,
  reviewSubsystem,
  syncSubsystem,
]
