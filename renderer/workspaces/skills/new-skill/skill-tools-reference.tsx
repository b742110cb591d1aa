/*
 * Shows the author which tools the assistants of the chosen targets have, split into those that
 * read and the rest. `SkillToolsReference` picks the agents, and an `AgentTools` for each reads
 * that agent's list on its own. There the names lose the self-evident ones, are grouped by access
 * and merged by label before they become tokens with an explanation.
 */
import { Eye, Pencil } from 'lucide-react'
import { toolRow, type ToolName } from '../../../../shared/assistant/index.ts'
import type { SkillAgent } from '../../../../shared/skills/index.ts'
import { toolAboutKey, toolLabelKey } from '../../../assistant/index.ts'
import { Icon, Token } from '../../../kit/index.ts'
import { type MessageKey, quillVane, Tooltip, useRead, useTranslation } from '../../../shell/index.ts'
import { SKILL_TARGET_KEYS } from '../../../skills/index.ts'

/**
 * As a `Record` over `SkillAgent` this has to name a title for each agent, or it doesn't compile.
 */
const TITLE_KEYS: Record<SkillAgent, MessageKey> = {
  writing: 'settings.skills.tools.writing',
  general: 'settings.skills.tools.general',
}

/** Every assistant has them, and no skill needs to ask for them. */
const SELF_EVIDENT: ReadonlySet<ToolName> = new Set(['ask', 'read_skill', 'load_tools', 'read_tool_result'])

/** What the assistants can do for which a skill is written: it can ask for nothing else. */
export function SkillToolsReference({ targets }: { targets: readonly SkillAgent[] }) {
  const { t } = useTranslation()
  // Takes the order from `SKILL_TARGET_KEYS`, not from `targets`, so the sections don't change
  // places with the order of ticking.
  const agents = SKILL_TARGET_KEYS.map(([agent]) => agent).filter((agent) => targets.includes(agent))
  return (
    <div className="flex flex-col gap-4">
      {agents.length === 0 && <p>{t('settings.skills.tools.referenceEmpty')}</p>}
      {agents.map((agent) => (
        <AgentTools key={agent} agent={agent} />
      ))}
      <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
        {t('settings.skills.tools.referenceHint')}
      </p>
    </div>
  )
}

/**
 * Tools whose labels are equal become one token, by way of a `Map` keyed by label. It stands where
 * the first of them stood and carries the explanation of the last.
 */
function AgentTools({ agent }: { agent: SkillAgent }) {
  const { t } = useTranslation()
  // The agent is part of the key, which keeps the two lists apart. Until there is a value the list
  // counts as empty, and only the heading appears.
  const { value: tools = [] } = useRead(`tools:${agent}`, () => quillVane.listAgentTools({ agent }))
  const shown = tools.filter((name) => !SELF_EVIDENT.has(name))
  // Each shown tool lands in exactly one group, and a group left empty is dropped below together
  // with its heading.
  const groups = [
    { titleKey: 'settings.skills.tools.readGroup', icon: Eye, tools: shown.filter(isReading) },
    {
      titleKey: 'settings.skills.tools.writeGroup',
      icon: Pencil,
      tools: shown.filter((name) => !isReading(name)),
    },
  ] as const
  return (
    <section aria-label={t(TITLE_KEYS[agent])}>
      <h3 className="text-(length:--text-body-size) leading-5 font-medium">{t(TITLE_KEYS[agent])}</h3>
      {groups
        .filter((group) => group.tools.length > 0)
        .map((group) => (
          <div key={group.titleKey}>
            <h4 className="my-2 flex items-center gap-1.5 text-(length:--text-supporting-size) leading-5 font-normal text-(--color-text-secondary)">
              <Icon icon={group.icon} size="sm" />
              {t(group.titleKey)}
            </h4>
            <ul className="flex flex-wrap gap-1.5">
              {/* Several tools may do what is one thing for an author. */}
              {[...new Map(group.tools.map((name) => [toolLabelKey(name), toolAboutKey(name)]))].map(
                ([labelKey, aboutKey]) => (
                  <li key={labelKey}>
                    <Tooltip content={t(aboutKey)}>
                      <Token size="sm" tabIndex={0} label={t(labelKey)} />
                    </Tooltip>
                  </li>
                ),
              )}
            </ul>
          </div>
        ))}
    </section>
  )
}

/**
 * Anything but `shared` access counts as writing, and so does a name for which `toolRow` finds
 * nothing.
 */
const isReading = (name: ToolName) => toolRow(name)?.access === 'shared'
