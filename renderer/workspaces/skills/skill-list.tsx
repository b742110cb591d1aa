/*
 * Draws the skills as titled groups by source, each row with a button that opens the skill and,
 * unless it is protected, a switch. The rows hold no state: which skill is open and whether one is
 * enabled come in through props, and clicks go back out through the callbacks. Only the mark for
 * unsaved words is looked up here, with hasSkillDraft, while a row renders.
 */
import { Check, Pencil } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import type { SkillSource, SkillSummary } from '../../../shared/skills/index.ts'
import { Icon, Switch } from '../../kit/index.ts'
import { cn, type MessageKey, useTranslation } from '../../shell/index.ts'
import { hasSkillDraft } from './detail/use-skill-draft.ts'

/**
 * The order here is the order on the screen. A skill whose source is missing from this table gets
 * no row.
 */
const GROUPS: readonly [SkillSource, MessageKey][] = [
  ['user', 'settings.skills.groupUser'],
  ['marketplace', 'settings.skills.groupMarketplace'],
  ['built_in', 'settings.skills.groupBuiltIn'],
]

interface SkillListProps {
  skills: readonly SkillSummary[]
  openId: string | undefined
  onOpen: (id: string) => void
  onSwitch: (skill: SkillSummary) => void
}

export function SkillList({ skills, openId, onOpen, onSwitch }: SkillListProps) {
  const { t } = useTranslation()
  return GROUPS.map(([source, titleKey]) => {
    const group = inOrder(skills.filter((skill) => skill.source === source))
    if (group.length === 0) return null
    return (
      <SkillGroup key={source} title={t(titleKey)}>
        {group.map((skill) => (
          <SkillRow
            key={skill.id}
            skill={skill}
            isOpen={skill.id === openId}
            onOpen={() => onOpen(skill.id)}
            onSwitch={() => onSwitch(skill)}
          />
        ))}
      </SkillGroup>
    )
  })
}

export function SkillGroup({ title, children }: { title: string; children: ReactNode }) {
  // A generated id ties the heading to its section, and stays unique when several groups are on
  // one page.
  const id = useId()
  return (
    <section aria-labelledby={id} className="pt-5">
      <h2
        id={id}
        className="px-2 pb-1 text-(length:--text-supporting-size) leading-5 font-normal text-(--color-text-secondary)"
      >
        {title}
      </h2>
      <ul>{children}</ul>
    </section>
  )
}

/** By what they are for, so that no switch moves a row. */
export const inOrder = (skills: readonly SkillSummary[]): SkillSummary[] => {
  // Number(true) is 1, so style skills come after all others, and ids settle ties. From b (style),
  // a (style) and z (another category) it makes z, a, b. toSorted returns a new array and leaves
  // the caller's alone.
  const rank = ({ category }: SkillSummary) => Number(category === 'style')
  return skills.toSorted((one, other) => rank(one) - rank(other) || one.id.localeCompare(other.id))
}

interface SkillRowProps {
  skill: SkillSummary
  isOpen: boolean
  onOpen: () => void
  onSwitch: () => void
}

/**
 * The check and the switch share one place: the check shows the state at rest, and hover or focus
 * swaps in the switch. The switch is made transparent rather than hidden, so the keyboard can
 * still reach it and thereby show it. A quarantined skill keeps its switch, but disabled.
 */
function SkillRow({ skill, isOpen, onOpen, onSwitch }: SkillRowProps) {
  const { t } = useTranslation()
  // An empty display name falls back too, which ?? would not do.
  const name = skill.displayName || skill.name
  return (
    <li
      aria-current={isOpen || undefined}
      className="group flex h-10 [content-visibility:auto] items-center gap-2 border-t border-(--color-border) ps-2 pe-4 @min-[760px]/skills:aria-[current]:bg-(--color-accent-muted)"
    >
      <button
        type="button"
        aria-current={isOpen || undefined}
        className={cn(
          'h-full min-w-0 grow truncate text-start -outline-offset-2',
          skill.source === 'user' && 'manuscript font-semibold',
        )}
        onClick={onOpen}
      >
        {name}
      </button>
      {hasSkillDraft(skill.id) && (
        <Icon icon={Pencil} color="secondary" label={t('settings.skills.unsaved')} className="shrink-0" />
      )}
      {skill.protected ? (
        <span className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {t('settings.skills.alwaysOn')}
        </span>
      ) : (
        <span className="relative flex shrink-0 items-center justify-end">
          {skill.enabled && (
            <Icon
              icon={Check}
              color="secondary"
              className="absolute end-2 group-focus-within:invisible group-hover:invisible @min-[760px]/skills:group-aria-[current]:invisible"
            />
          )}
          <Switch
            size="sm"
            isLabelHidden
            label={t('settings.skills.toggle', { name })}
            value={skill.enabled}
            isDisabled={skill.quarantined}
            className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 @min-[760px]/skills:group-aria-[current]:opacity-100"
            onChange={onSwitch}
          />
        </span>
      )}
    </li>
  )
}
