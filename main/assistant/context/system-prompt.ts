import { type RunRole, toolRow } from '../../../shared/assistant/index.ts'
import {
  AMBIGUOUS_WRITES,
  CONTENT_SOURCE_POLICY,
  HELPER_COPY,
  NOVEL_RULES,
  SNAPSHOT_NOTE,
  assistantRuntimeCopy,
} from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'

interface SystemPromptScope {
  role: RunRole
  scopeType: 'global' | 'project'
  language: NarrativeLanguage
  /** The names of all tools that are offered. */
  tools: ReadonlySet<string>
  /** Wishes of the author's can be kept for all novels, too. */
  hasGlobalMemory: boolean
}

/**
 * The same for every conversation of a kind, byte for byte, or the provider's cache is lost. What changes stands in the
 * messages. No line speaks of a tool that the model doesn't have.
 */
export function buildAssistantSystemPrompt(scope: SystemPromptScope): string {
  const { role, scopeType, language, tools, hasGlobalMemory } = scope
  const copy = assistantRuntimeCopy[language]
  const isNovel = scopeType === 'project'
  if (role !== 'author')
    return [
      HELPER_COPY[language][role],
      ...(role === 'web_helper' ? [] : NOVEL_RULES),
      CONTENT_SOURCE_POLICY,
      role === 'chapter_helper' && copy.expressionDiscipline,
      role !== 'web_helper' && SNAPSHOT_NOTE,
    ]
      .flatMap((text) => (text ? offeredLines(text, tools) : []))
      .join('\n')
  const lines = [
    copy.persona,
    isNovel ? copy.projectScope : copy.globalScope,
    AMBIGUOUS_WRITES,
    ...(isNovel ? NOVEL_RULES : []),
    isNovel ? copy.projectWriteGuard : copy.globalWriteGuard,
    copy.qaDiscipline,
    copy.productGuide,
    tools.has('ask') && copy.followUpQuestion,
    CONTENT_SOURCE_POLICY,
    copy.expressionDiscipline,
    copy.responseLanguage,
    SNAPSHOT_NOTE,
  ]
  const memoryPolicy = hasGlobalMemory ? copy.memoryWritePolicy : copy.memoryWritePolicyProjectOnly
  const prompt = lines.flatMap((text) => (text ? offeredLines(text, tools) : [])).join('\n')
  return tools.has('manage_memory') ? `${prompt}\n\n${memoryPolicy}` : prompt
}

/** A text about tools of which none is offered goes as a whole. */
function offeredLines(text: string, tools: ReadonlySet<string>): string[] {
  const lines = text.split('\n')
  const kept = lines.filter((line) => toolsIn(line).every((name) => tools.has(name)))
  return toolsIn(text).length > 0 && kept.every((line) => toolsIn(line).length === 0) ? [] : kept
}

const toolsIn = (text: string): string[] =>
  (text.match(/\b[a-z]+(?:_[a-z]+)+\b/g) ?? []).filter((name) => toolRow(name) !== undefined)
