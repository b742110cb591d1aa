/*
 * Lists below an answer what it has written, folded behind a one-line summary and sorted by novel.
 * The artifacts are grouped twice: once all together for the summary, and once per novel for the
 * links. A click on a link opens the dock, a page of the novel or the novel itself, depending on
 * the place of the artifact.
 */
import { BookOpen, FilePen, type LucideIcon, Waypoints } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import type { AssistantTurnItem } from '../../../shared/assistant/turn/index.ts'
import { Icon } from '../../kit/index.ts'
import {
  cn,
  type MessageKey,
  type Translate,
  useNovel,
  useOpenProjectArtifact,
  useProjectNavigation,
  useTranslation,
} from '../../shell/index.ts'
import { artifactKind, artifactLabel, type ArtifactTabRef } from '../artifact-kinds.ts'
import { useRunIdentity } from '../cards/decisions/index.ts'
import { documentKindKey } from '../cards/documents/index.ts'
import { useNovelLanguage } from '../cards/novel-language.tsx'
import { useOpenArtifact } from '../dock/index.ts'
import { Disclosure } from '../transcript/disclosure.tsx'
import { type ArtifactGroup, groupArtifacts } from './artifact-groups.ts'
import { linkedTurnArtifacts, type NovelPage, type TurnArtifact } from './turn-artifacts.ts'

/** More of a kind stand behind one line. */
const MAX_SINGLE = 8

/** Below an answer: what it has written, and the way there. */
export function AssistantTurnArtifactLinks({ items }: { items: readonly AssistantTurnItem[] }) {
  const { t } = useTranslation()
  const run = useRunIdentity()
  const artifacts = useMemo(() => linkedTurnArtifacts(items, run), [items, run])
  // Also empty when a single artifact is already shown in the row of its call.
  if (!artifacts.length) return null
  // A set keeps the order of first sight. Things without a novel share one entry, undefined, and
  // so get a section of their own.
  const novels = [...new Set(artifacts.map(({ projectId }) => projectId))]
  // Three chapters and one template give a counted phrase for the chapters and the plain name of
  // the template. Group ids contain the project, so chapters of two novels are counted apart.
  const summary = groupArtifacts(artifacts).map(({ label, artifacts: [first, ...others] }) =>
    label && others.length
      ? t('ai.assistant.artifact.counted', { kind: t(label), count: others.length + 1 })
      : nameOf(first!, t),
  )
  // Artifacts that stand for a novel are left out of the groups, because the heading of their
  // section already leads there. A new novel alone thus shows a heading above an empty list.
  return (
    <Disclosure
      label={
        <span className="truncate">{[t('ai.assistant.artifact.deliverables'), ...summary].join(' · ')}</span>
      }
    >
      <div className="mt-1 flex flex-col gap-2 ps-5">
        {novels.map((projectId) => (
          <ArtifactDirectorySection key={projectId ?? ''} projectId={projectId}>
            {groupArtifacts(
              artifacts.filter((artifact) => artifact.projectId === projectId && artifact.place !== 'novel'),
            ).map((group) => (
              <GroupLinks key={group.id} group={group} />
            ))}
          </ArtifactDirectorySection>
        ))}
      </div>
    </Disclosure>
  )
}

/** What has changed in one novel, below its title. */
function ArtifactDirectorySection({
  projectId,
  children,
}: {
  projectId: string | undefined
  children: ReactNode
}) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  const { value: novel } = useNovel(projectId)
  // An empty title falls back to the general wording too, not only a novel that is not there yet.
  const title = novel?.title || t('ai.assistant.artifact.projectTitle')
  // Without a project there is no heading row, and the section takes the general label instead.
  return (
    <section aria-label={projectId ? title : t('ai.assistant.artifact.deliverables')}>
      {projectId && (
        <LinkRow
          icon={BookOpen}
          label={title}
          language={novel?.language}
          isAuthors={Boolean(novel?.title)}
          onClick={() => openProject({ projectId })}
        />
      )}
      <ul>{children}</ul>
    </section>
  )
}

function GroupLinks({ group: { label, together, artifacts } }: { group: ArtifactGroup }) {
  const { t } = useTranslation()
  const language = useNovelLanguage()
  const openArtifact = useOpenArtifact()
  const openProjectArtifact = useOpenProjectArtifact()
  // Does nothing for a `novel` artifact; the parent has filtered those out before grouping.
  const open = (artifact: TurnArtifact) => {
    if (artifact.place === 'dock') openArtifact(artifact.ref)
    else if (artifact.place === 'page' && artifact.projectId)
      openProjectArtifact({ projectId: artifact.projectId, kind: artifact.page })
  }
  // With 2 to 8 artifacts the joint row stands above the indented single ones; with 9 only the
  // joint row is left. That hides nothing for good: only dock artifacts with the same label share
  // a group, and `togetherOf` gives every such group of two or more something to open.
  return (
    <>
      {label && together && (
        <li>
          <LinkRow
            icon={iconOf(together)}
            label={t('ai.assistant.artifact.counted', { kind: t(label), count: artifacts.length })}
            onClick={() => openArtifact(together)}
          />
        </li>
      )}
      {artifacts.length <= MAX_SINGLE &&
        artifacts.map((artifact) => (
          <li key={artifact.key} className={cn(together && 'ps-5')}>
            <LinkRow
              icon={signOf(artifact)}
              label={nameOf(artifact, t)}
              language={language}
              isAuthors={artifact.place === 'dock' && Boolean(artifact.ref.title)}
              onClick={() => open(artifact)}
            />
          </li>
        ))}
    </>
  )
}

/**
 * The `Record` type makes the compiler ask for a name here whenever `NovelPage` gains a page.
 */
const PAGE_NAMES: Record<NovelPage, MessageKey> = {
  'project-rules': documentKindKey('project-rules'),
  'project-synopsis': documentKindKey('project-synopsis'),
  world: 'ai.assistant.artifact.relationsTitle',
  proposals: 'ai.assistant.artifact.proposals',
}

function nameOf(artifact: TurnArtifact, t: Translate): string {
  if (artifact.place === 'dock') return artifactLabel(artifact.ref, t)
  if (artifact.place === 'page') return t(PAGE_NAMES[artifact.page])
  return artifact.title || t('ai.assistant.artifact.projectTitle')
}

/**
 * A `novel` artifact would get the pen as well, but `GroupLinks` is not given any.
 */
function signOf(artifact: TurnArtifact): LucideIcon {
  if (artifact.place === 'dock') return iconOf(artifact.ref)
  return artifact.place === 'page' && artifact.page === 'world' ? Waypoints : FilePen
}

/**
 * The assertion rests on `artifactOf`, which drops references whose kind is not registered.
 * `collection` is made in `togetherOf` without that check, so its kind has to be registered as
 * well.
 */
const iconOf = (ref: ArtifactTabRef): LucideIcon => artifactKind(ref)!.icon(ref)

interface LinkRowProps {
  icon: LucideIcon
  label: string
  /** The label is in the author's words. */
  isAuthors?: boolean
  /**
   * Used as `lang` only when the label is in the author's words; translated labels keep the
   * language of the surrounding page.
   */
  language?: string
  onClick: () => void
}

function LinkRow({ icon, label, isAuthors = false, language, onClick }: LinkRowProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex min-h-7 max-w-full items-center gap-1.5 rounded-(--radius-inner) text-start hover:text-(--color-text-accent) hover:underline"
    >
      <Icon icon={icon} size="sm" color="secondary" className="shrink-0" />
      <span lang={isAuthors ? language : undefined} className={cn('truncate', isAuthors && 'manuscript')}>
        {label}
      </span>
    </button>
  )
}
