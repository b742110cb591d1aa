/*
 * Builds the groups of things that a message can point at or begin with, and narrows them to the
 * words typed. `buildReferenceOptionGroups` turns the raw lists into complete groups;
 * `filterReferenceGroups` then ranks the options of each for one query, cuts them to the group's
 * limit and puts the groups in order. `tellFromNamesake` works on the options shown and words the
 * difference between equal names. `referencesOf` starts from the other end, with the parts of a
 * message already written. No state is kept here: lists, skills and translator come from the
 * caller.
 */
import { type LucideIcon, WandSparkles } from 'lucide-react'
import type { AiAgentTaskReference, AssistantScope } from '../../../../shared/assistant/index.ts'
import {
  type ChapterSummary,
  numberInTitle,
  numberOf,
  numberWanted,
  type ProjectRecord,
} from '../../../../shared/novel/index.ts'
import { type ResearchCatalogItem, withoutTime } from '../../../../shared/research/index.ts'
import type { AssetSummary } from '../../../../shared/story/index.ts'
import type { TemplateSummary } from '../../../../shared/templates/index.ts'
import type { BadgeVariant } from '../../../kit/index.ts'
import { formatMoment, genreOptions, lengthKey, type Translate } from '../../../shell/index.ts'
import { assetTypeIcons, assetTypeLabelKeys, assetTypeTint } from '../../../story/index.ts'
import { templateWords } from '../../../templates/index.ts'
import {
  type ComposerPart,
  type InvocableCommand,
  extractComposerReferences,
  latestWritten,
  referenceIcon,
} from '../../message/index.ts'
import { DECONSTRUCT } from '../books/message-about-book.ts'

/** Something that a message can point at, or a command for it to begin with. */
export type ReferenceOption = {
  /**
   * The `speaking` set of `filterReferenceGroups` is compared with this, so a prefix such as
   * `asset:` has to be the same where that set is made.
   */
  key: string
  /**
   * What the list shows. For a chapter it may carry the place, while the label of its reference
   * stays the bare title.
   */
  label: string
  typeLabel: string
  description: string
  /**
   * Filled in for books and reports only; `tellFromNamesake` puts it before the description.
   */
  createdAt?: number
  icon: LucideIcon
  hue: BadgeVariant
} & ({ reference: AiAgentTaskReference } | { command: string })

export interface ReferenceOptionGroup {
  key: string
  label: string
  /** How many of them are shown at once. */
  limit: number
  /**
   * All of them when built, and at most `limit` of them once filtered.
   */
  options: ReferenceOption[]
}

interface ReferenceLists {
  projects: readonly ProjectRecord[]
  /**
   * Used only inside a novel; for a global scope they are ignored.
   */
  chapters: readonly ChapterSummary[]
  assets: readonly AssetSummary[]
  /** What was brought to be taken apart, and what came of it. */
  books: readonly ResearchCatalogItem[]
  reports: readonly ResearchCatalogItem[]
  templates: readonly TemplateSummary[]
}

/**
 * Limits are applied by the filter and not while building, so the two hundredth chapter can still
 * be found by its name.
 */
const LIMIT = 5
/** Nobody knows by heart what all the books, reports and templates are called. */
const LIBRARY_LIMIT = 30
/** The slash lists all of them. */
const SKILL_LIMIT = 3

/** Everything that a conversation of this scope can point at, and what it can begin with. */
export function buildReferenceOptionGroups(
  scope: AssistantScope,
  lists: ReferenceLists,
  skills: readonly InvocableCommand[],
  t: Translate,
): ReferenceOptionGroup[] {
  // Both builders return a fixed set of groups, even when these are empty, so there is a first
  // one. It is split off to let the skills stand second.
  const [first, ...others] =
    scope.scopeType === 'project' ? novelGroups(scope.projectId, lists, t) : groupsOutsideNovels(lists, t)
  // This order also decides between groups that fit a query equally well.
  return [
    first!,
    skillGroup(
      skills.filter((skill) => !isDeconstruction(skill)),
      t,
    ),
    ...others,
    ...researchGroups(lists, t),
    templateGroup(lists, t),
    // Among the skills few would see that a book can be taken apart.
    {
      ...skillGroup(skills.filter(isDeconstruction), t),
      key: 'deconstruction',
      label: t('rankings.research'),
    },
  ]
}

/**
 * A book's description is the count that goes into the text about its chapters, whereas a report's
 * is shown as it is. Reports lose the time in their label, in the reference too, so two of one
 * title become namesakes and are told apart by `createdAt`.
 */
const researchGroups = ({ books, reports }: ReferenceLists, t: Translate): ReferenceOptionGroup[] => [
  {
    key: 'books',
    label: t('ai.assistant.composer.refGroupBooks'),
    limit: LIBRARY_LIMIT,
    options: books.map(({ key, reference, description, createdAt }) =>
      option(reference, key, {
        createdAt,
        typeLabel: t('ai.assistant.composer.refTypeBook'),
        description: t('ai.assistant.reference.chapters', { count: description }),
      }),
    ),
  },
  {
    key: 'reports',
    label: t('ai.assistant.composer.refGroupReports'),
    limit: LIBRARY_LIMIT,
    options: reports.map(({ key, reference, description, createdAt }) =>
      option({ ...reference, label: withoutTime(reference.label) }, key, {
        createdAt,
        typeLabel: t('ai.assistant.composer.refTypeReport'),
        description,
      }),
    ),
  },
]

/**
 * No label of its own is passed to `option`, so list and reference show the same title, with the
 * parameters already worked into it.
 */
const templateGroup = ({ templates }: ReferenceLists, t: Translate): ReferenceOptionGroup => ({
  key: 'templates',
  label: t('templates.kind'),
  limit: LIBRARY_LIMIT,
  options: templates.map(({ id, title, summary, parameters }) =>
    option({ type: 'template', templateId: id, label: templateWords(title, parameters) }, `template:${id}`, {
      typeLabel: t('templates.kind'),
      description: templateWords(summary, parameters),
    }),
  ),
})

/**
 * Used once as it is and once negated, so each skill lands in exactly one of the two skill groups.
 */
const isDeconstruction = ({ name }: InvocableCommand) => name === DECONSTRUCT

/**
 * These options have a `command` in place of a `reference`; code that reads either must first
 * check with `in`. Without skills the group is empty, and the filter drops it.
 */
const skillGroup = (skills: readonly InvocableCommand[], t: Translate): ReferenceOptionGroup => ({
  key: 'skills',
  label: t('ai.assistant.composer.refGroupSkills'),
  limit: SKILL_LIMIT,
  options: skills.map(({ name, displayName, description }) => ({
    key: `skill:${name}`,
    label: displayName,
    typeLabel: t('ai.assistant.composer.refTypeSkill'),
    description,
    command: name,
    icon: WandSparkles,
    hue: 'neutral',
  })),
})

const groupsOutsideNovels = ({ projects, assets }: ReferenceLists, t: Translate): ReferenceOptionGroup[] => [
  {
    key: 'projects',
    label: t('ai.assistant.composer.refGroupProjects'),
    limit: LIMIT,
    options: projects.map((project) => novelOption(project, t)),
  },
  {
    key: 'assets',
    label: t('ai.assistant.composer.refGroupAssets'),
    limit: LIMIT,
    options: assets.map((asset) => {
      // Stays undefined when the asset's novel is not in the list, for instance before the novels
      // have been read; `assetOption` then leaves the owner out.
      const owner = asset.projectId
        ? projects.find(({ id }) => id === asset.projectId)?.title
        : t('ai.assistant.composer.refGlobalAsset')
      return assetOption(asset, asset.projectId, owner, t)
    }),
  },
]

/**
 * Assets of the novel itself get an empty owner, since the novel is plain from the conversation;
 * only global ones are marked.
 */
function novelGroups(
  projectId: string,
  { projects, chapters, assets }: ReferenceLists,
  t: Translate,
): ReferenceOptionGroup[] {
  // Undefined as long as the novel is not among the projects read so far; `lengthKey` is called
  // all the same.
  const language = projects.find(({ id }) => id === projectId)?.language
  const currentProject = t('ai.assistant.composer.refCurrentProject')
  return [
    {
      key: 'fixed',
      label: t('ai.assistant.composer.refGroupFixed'),
      limit: 2,
      options: [
        option({ type: 'project', projectId, label: currentProject }, 'project', {
          typeLabel: t('ai.assistant.composer.refTypeNovel'),
          description: t('ai.assistant.composer.refCurrentProjectDesc'),
        }),
        option(latestWrittenChapter(projectId, t), 'latest_written_chapter', {
          typeLabel: t('ai.assistant.composer.refTypeChapter'),
          description: describeLatest(chapters, t),
        }),
      ],
    },
    {
      key: 'chapters',
      label: t('ai.assistant.composer.refGroupChapters'),
      limit: LIMIT,
      options: chapters.map(({ id, title, orderIndex, outlineSummary, wordCount }) => {
        // Title and place are kept apart here because `isChapter` works out the chapter's number
        // from these two, not from the label shown.
        const reference = { type: 'chapter', projectId, chapterId: id, label: title, orderIndex } as const
        return option(reference, `chapter:${id}`, {
          label: chapterLabel({ orderIndex, title }, t),
          typeLabel: t('ai.assistant.composer.refTypeChapter'),
          description: outlineSummary || t(lengthKey(language), { count: wordCount }),
        })
      }),
    },
    {
      key: 'assets',
      label: t('ai.assistant.composer.refGroupAssets'),
      limit: LIMIT,
      options: assets.map((asset) =>
        assetOption(asset, projectId, asset.projectId ? '' : t('ai.assistant.composer.refGlobalAsset'), t),
      ),
    },
  ]
}

/** What a message points at. One that points at nothing means the latest chapter of its novel. */
export function referencesOf(
  parts: readonly ComposerPart[],
  projectId: string | undefined,
  t: Translate,
): AiAgentTaskReference[] {
  const references = extractComposerReferences(parts)
  // Without a novel there is no chapter to fall back on, and the empty list is returned.
  return references.length > 0 || projectId === undefined ? references : [latestWrittenChapter(projectId, t)]
}

/**
 * Holds the novel's id but no chapter's. The same reference serves as an option in the list and as
 * the fallback of `referencesOf`.
 */
function latestWrittenChapter(projectId: string, t: Translate): AiAgentTaskReference {
  return {
    type: 'latest_written_chapter',
    projectId,
    label: t('ai.assistant.composer.refLatestWrittenChapter'),
  }
}

/** With its place, unless the title has a number of its own. */
const chapterLabel = ({ title, orderIndex }: Pick<ChapterSummary, 'title' | 'orderIndex'>, t: Translate) =>
  numberInTitle(title) === null
    ? t('ai.assistant.composer.refChapterLabel', { order: orderIndex, title })
    : title

/**
 * Names the chapter that the option would mean now, or gives a general text where `latestWritten`
 * finds none.
 */
function describeLatest(chapters: readonly ChapterSummary[], t: Translate): string {
  const latest = latestWritten(chapters)
  return latest ? chapterLabel(latest, t) : t('ai.assistant.composer.refLatestWrittenChapterDesc')
}

/**
 * A genre that is not among `genreOptions` leaves the description empty.
 */
function novelOption({ id, title, genre }: ProjectRecord, t: Translate): ReferenceOption {
  const genreKey = genreOptions.find(({ value }) => value === genre)?.labelKey
  return option({ type: 'reference_project', projectId: id, label: title }, `reference_project:${id}`, {
    typeLabel: t('ai.assistant.composer.refTypeNovel'),
    description: genreKey ? t(genreKey) : '',
  })
}

function assetOption(
  { id, name, type, coreSetting }: AssetSummary,
  projectId: string,
  owner: string | undefined,
  t: Translate,
): ReferenceOption {
  // Icon and hue stand after the spread because they replace the general ones set by `option`.
  // Empty parts are filtered out, so no separator is left at either end of the description.
  return {
    ...option({ type: 'asset', projectId, assetId: id, label: name }, `asset:${id}`, {
      typeLabel: t(assetTypeLabelKeys[type]),
      description: [owner, coreSetting].filter(Boolean).join(' · '),
    }),
    icon: assetTypeIcons[type],
    hue: assetTypeTint[type],
  }
}

function option(
  reference: AiAgentTaskReference,
  key: string,
  texts: Pick<ReferenceOption, 'typeLabel' | 'description' | 'createdAt'> & { label?: string },
): ReferenceOption {
  // `texts` comes last, so a label in it wins over the reference's. A caller without one must omit
  // the field: an explicit undefined would overwrite the label as well.
  return { key, label: reference.label, reference, icon: referenceIcon(reference), hue: 'neutral', ...texts }
}

/** What tells an option from another one of its name; undefined where there is no other. */
export function tellFromNamesake(
  option: ReferenceOption,
  shown: readonly ReferenceOption[],
  language: string,
): string | undefined {
  const { label, typeLabel, description, createdAt } = option
  // The option is recognised by identity, so it must be one of the objects in `shown`; a copy
  // would count as its own namesake. Equal labels of different types, such as a novel and an asset
  // both called "Storm", need no telling apart.
  const isAlone = shown.every(
    (other) => other === option || other.label !== label || other.typeLabel !== typeLabel,
  )
  if (isAlone) return undefined
  // The end of the line may not be seen.
  const made = createdAt !== undefined && formatMoment(createdAt, language)
  // Without a time only the description remains, which may be an empty string. That is not the
  // same as undefined, which means that there is no namesake.
  return [made, description].filter(Boolean).join(' · ')
}

/**
 * What fits the words after the "@", the best first. Everybody's description may name the heroine, and still "@Anna" has
 * to find her. `speaking` holds the keys of options of which it is known without their descriptions that they fit.
 */
export function filterReferenceGroups(
  groups: readonly ReferenceOptionGroup[],
  query: string,
  speaking?: ReadonlySet<string>,
): ReferenceOptionGroup[] {
  // An empty query passes the "starts with" test for every option, so a bare "@" leaves out only
  // what exceeds a group's limit.
  const wanted = query.toLowerCase()
  const number = numberWanted(query)
  const found = groups.flatMap((group) => {
    // One bucket for each entry of `FITS`, so the index of a bucket is the rank of what lies in
    // it.
    const ranked = FITS.map((): ReferenceOption[] => [])
    for (const one of group.options) {
      // A chapter with the number asked for ranks with the exact names, even if its title shares
      // no character with the query. For others the first test that holds counts, or -1 if none
      // does.
      const rank = isChapter(one, number) ? 0 : FITS.findIndex((fits) => fits(one, wanted))
      // At rank -1 there is no bucket, and `?.` drops the option. If `speaking` has its key it
      // goes to the last bucket, index 3, beside those found by description. An option that fits
      // by itself keeps its better rank.
      ranked[rank < 0 && speaking?.has(one.key) ? FITS.length - 1 : rank]?.push(one)
    }
    // Cut only after the buckets are joined, best first; cutting earlier could lose an exact name
    // at the end of a long list.
    const options = ranked.flat().slice(0, group.limit)
    return options.length > 0 ? [{ group: { ...group, options }, best: ranked.findIndex(hasAny) }] : []
  })
  // A group whose best option starts with the words (1) comes before one that has them only in a
  // description (3). The sort is stable, so equals keep the order in which they were built.
  return found.sort((one, other) => one.best - other.best).map(({ group }) => group)
}

/**
 * A null number means that the query asks for none. The option for the latest chapter has a type
 * of its own and is not found by number.
 */
const isChapter = (option: ReferenceOption, number: number | null) =>
  number !== null &&
  'reference' in option &&
  option.reference.type === 'chapter' &&
  numberOf({ title: option.reference.label, orderIndex: option.reference.orderIndex }) === number

const hasAny = (options: readonly unknown[]) => options.length > 0

const nameOf = (option: ReferenceOption) =>
  ('command' in option ? option.command : option.reference.label).toLowerCase()
/** From the best fit to the worst. */
const FITS: readonly ((option: ReferenceOption, wanted: string) => boolean)[] = [
  (option, wanted) => nameOf(option) === wanted,
  (option, wanted) => nameOf(option).startsWith(wanted),
  (option, wanted) => `${nameOf(option)}\n${option.label.toLowerCase()}`.includes(wanted),
  ({ typeLabel, description }, wanted) => `${typeLabel}\n${description}`.toLowerCase().includes(wanted),
]
