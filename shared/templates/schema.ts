/*
 * Sets the shape and size limits of a template as zod schemas and derives the TypeScript types
 * from them, so that a changed field changes both. Small helpers describe the texts, the part
 * schemas are built of these, and `templateStructureFields` gathers the parts into a structure.
 * The objects are strict: an unknown key is refused, not dropped. References are checked only as
 * strings here, so a `when`, `sectionId` or `from` that names nothing still passes.
 */
import { z } from 'zod'

// What a template is made of. Limits count UTF-16 units. Which of its parts belong together, `checks.ts` knows.

export const TEMPLATE_LIMITS = {
  title: 300,
  sections: 64,
  sectionContent: 30_000,
  allContent: 300_000,
  choices: 30,
  parameters: 30,
  relationships: 100,
  tasks: 50,
  phases: 24,
  beats: 160,
  volumes: 20,
  chapters: 100,
  plotlines: 10,
  skills: 5,
} as const

/** Each list of assets with what stands in it, and how many at most. */
export const TEMPLATE_ASSET_GROUPS = {
  characters: { type: 'character', max: 50 },
  items: { type: 'item', max: 50 },
  rules: { type: 'rule', max: 50 },
  factions: { type: 'faction', max: 30 },
  locations: { type: 'location', max: 30 },
  events: { type: 'event', max: 30 },
} as const
export type TemplateAssetGroup = keyof typeof TEMPLATE_ASSET_GROUPS

/**
 * `as const` keeps the words as literal types; without it the enum below would infer plain
 * strings.
 */
export const SECTION_KINDS = ['fact', 'method', 'example'] as const
export const SECTION_CATEGORIES = ['appeal', 'conflict', 'characters', 'pacing', 'style', 'other'] as const
/** What a beat does for the story. */
export const NARRATIVE_ROLES = ['setup', 'development', 'turn', 'climax', 'resolution'] as const
/**
 * Follows the list above, so a new role needs to be added only there.
 */
export type NarrativeRole = (typeof NARRATIVE_ROLES)[number]

/** Of sections, products, phases and beats. */
export const templateItemId = z
  .string()
  .regex(/^[A-Za-z0-9_-]{1,80}$/, 'An id has 1 to 80 letters, digits, "_" or "-".')
/** How far the story has come, in percent. */
export const storyProgress = z.number().min(0).max(100)

/**
 * Takes an empty text and keeps spaces at both ends.
 */
const text = (max: number) => z.string().max(max)
/**
 * Trims before it measures: three spaces become an empty text and fail, and spaces at the ends do
 * not count towards the maximum.
 */
const filled = (max: number) => z.string().trim().min(1).max(max)
/** Of a parameter or choice. Whether it can be one, the checks say, in better words. */
const name = text(80)
/** The choice without which this is left out. */
const when = text(600).optional()
/**
 * For volumes, plotlines, assets and skills, which may go without an id. Sections, relationships,
 * tasks, phases and beats must have one.
 */
const id = templateItemId.optional()

/**
 * Bounds each section by itself. 64 sections of 30,000 units would make 1,920,000, so the total of
 * 300,000 does not follow from this schema.
 */
export const templateSectionSchema = z.strictObject({
  id: templateItemId,
  when,
  kind: z.enum(SECTION_KINDS),
  category: z.enum(SECTION_CATEGORIES),
  title: z.string().trim().max(300),
  content: text(TEMPLATE_LIMITS.sectionContent),
  technique: z.record(z.string(), text(2000)).optional(),
  sourceFeatureIndex: z.int().min(0).optional(),
  mechanismRole: z.enum(['core', 'supporting']).optional(),
})

/**
 * Without `defaultEnabled` an omittable choice counts as on when the template is resolved.
 * `parameterKey` is optional for both kinds here, so the schema alone does not tie it to
 * `replaceable`.
 */
export const templateChoiceSchema = z.strictObject({
  id: name,
  /** A part that can be left out, or one that a parameter replaces. */
  kind: z.enum(['omittable', 'replaceable']),
  label: filled(120),
  purpose: filled(1200),
  question: filled(600),
  parameterKey: name.optional(),
  defaultEnabled: z.boolean().optional(),
  targetIds: z.array(name).max(64),
  dependsOn: z.array(name).max(30),
})

/**
 * `defaultValue` must be there but may be empty; it is what the texts get when the author gives no
 * value.
 */
export const templateParameterSchema = z.strictObject({
  key: name,
  label: text(80),
  description: text(600),
  defaultValue: text(300),
})

/**
 * `from` and `to` hold ids of assets. Both ends must still be there after choices were switched
 * off, or resolving fails; a `when` on the relationship lets it go along with its asset.
 */
export const templateRelationshipSchema = z.strictObject({
  id: templateItemId,
  when,
  from: name,
  to: name,
  label: filled(600),
})

/**
 * If `sectionId` is given, resolving needs that section to be kept. A task that belongs to an
 * optional section therefore needs a matching `when`.
 */
export const templateTaskSchema = z.strictObject({
  id: templateItemId,
  when,
  sectionId: name.optional(),
  title: filled(200),
  goal: filled(2000),
})

/**
 * Has no `when`, because it stands alone and not in a list: optional wording has to be written as
 * a condition inside the texts.
 */
export const templateRulesSchema = z.strictObject({
  content: text(20_000),
  pov: text(300).optional(),
  guidelines: z.array(text(2000)).max(50).optional(),
})

/**
 * A whole number from 1 on; zero is refused, so "no target" is said by leaving the field out.
 */
const wordTarget = z.int().min(1).max(10_000_000).optional()

/**
 * Chapters have neither `id` nor `when`. A choice can take away their whole volume, but not a
 * single chapter.
 */
export const templateChapterSchema = z.strictObject({
  title: text(200),
  summary: text(4000).optional(),
  targetWordCount: wordTarget,
})

/**
 * `volumeNumber` is checked for its range only; two volumes with the same number pass here.
 */
export const templateVolumeSchema = z.strictObject({
  id,
  when,
  volumeNumber: z.int().min(1).max(1000),
  title: text(200),
  summary: text(4000).optional(),
  coreConflict: text(4000).optional(),
  keyClimax: text(4000).optional(),
  targetWordCount: wordTarget,
  chapters: z.array(templateChapterSchema).max(TEMPLATE_LIMITS.chapters).optional(),
})

export const templatePlotlineSchema = z.strictObject({
  id,
  when,
  name: text(200),
  type: z.enum(['main', 'sub', 'dark']).optional(),
  tags: z.array(text(50)).max(20).optional(),
  intentSummary: text(2000).optional(),
  opposition: text(2000).optional(),
  escalation: text(2000).optional(),
  payoff: text(2000).optional(),
})

/**
 * One shape serves all six groups, so this schema does not tie `type` to the list in which the
 * asset stands, nor fields such as `travelNotes` to a type.
 */
export const templateAssetSchema = z.strictObject({
  id,
  when,
  type: z.enum(['character', 'item', 'rule', 'faction', 'location', 'event']),
  name: text(200),
  description: text(10_000).optional(),
  importance: z.int().min(1).max(5).optional(),
  role: text(200).optional(),
  taboos: text(2000).optional(),
  limitations: text(2000).optional(),
  exceptions: text(2000).optional(),
  travelNotes: text(2000).optional(),
  occurredAtText: text(300).optional(),
})

/** An installed skill, or the texts of a new one. */
export const templateSkillSchema = z.strictObject({
  id,
  when,
  skillId: text(200).optional(),
  name: text(100),
  displayName: text(100).optional(),
  description: text(400).optional(),
  bodyTemplate: text(24_000).optional(),
  category: text(100).optional(),
})

/**
 * Phases have no `when` and so stay whatever is switched off. That `end` comes after `start` is
 * not checked here.
 */
export const templatePhaseSchema = z.strictObject({
  id: templateItemId,
  label: filled(80),
  start: storyProgress,
  end: storyProgress,
})

/**
 * `start: 5, end: 1` passes, as each is only held to 0 to 100. `after` must be given even when
 * empty, and resolving fails if it names a beat that was dropped.
 */
export const templateBeatSchema = z.strictObject({
  id: templateItemId,
  when,
  sectionId: name.optional(),
  label: filled(160),
  role: z.enum(NARRATIVE_ROLES),
  start: storyProgress,
  end: storyProgress,
  after: z
    .array(name)
    .max(16)
    .describe(
      'Predecessor beats[].id only. Use [] for the first beat; never asset, character or volume IDs.',
    ),
})

/**
 * The group only picks the maximum: 50 for characters, items and rules, 30 for the others.
 */
const assets = (group: TemplateAssetGroup) =>
  z.array(templateAssetSchema).max(TEMPLATE_ASSET_GROUPS[group].max).optional()

/** In the order in which a template is written down. */
export const templateStructureFields = {
  scaffoldVersion: z.literal(2).optional(),
  choices: z.array(templateChoiceSchema).max(TEMPLATE_LIMITS.choices).optional(),
  relationshipsTemplate: z.array(templateRelationshipSchema).max(TEMPLATE_LIMITS.relationships).optional(),
  tasksTemplate: z.array(templateTaskSchema).max(TEMPLATE_LIMITS.tasks).optional(),
  summary: z.string().trim().max(1200),
  useCases: z.array(z.string().trim().max(200)).max(8),
  phases: z.array(templatePhaseSchema).max(TEMPLATE_LIMITS.phases).optional(),
  beats: z.array(templateBeatSchema).max(TEMPLATE_LIMITS.beats).optional(),
  templateParameters: z.array(templateParameterSchema).max(TEMPLATE_LIMITS.parameters).optional(),
  rulesTemplate: templateRulesSchema.optional(),
  volumesOutlineTemplate: z.array(templateVolumeSchema).max(TEMPLATE_LIMITS.volumes).optional(),
  plotlinesTemplate: z.array(templatePlotlineSchema).max(TEMPLATE_LIMITS.plotlines).optional(),
  assetTemplates: z
    .strictObject({
      characters: assets('characters'),
      items: assets('items'),
      rules: assets('rules'),
      factions: assets('factions'),
      locations: assets('locations'),
      events: assets('events'),
    })
    .optional(),
  skillsTemplate: z.array(templateSkillSchema).max(TEMPLATE_LIMITS.skills).optional(),
}

/**
 * Serves the type `TemplateStructure` below; other modules get the fields themselves and can build
 * their own object of them.
 */
const structureSchema = z.strictObject(templateStructureFields)

/**
 * The types describe values after parsing, so optional fields may be undefined. Lengths, ranges
 * and patterns do not show in them: a string of any length fits `title`.
 */
export type TemplateSection = z.infer<typeof templateSectionSchema>
export type TemplateStructure = z.infer<typeof structureSchema>
export type TemplateChoice = z.infer<typeof templateChoiceSchema>
export type TemplateParameter = z.infer<typeof templateParameterSchema>
export type TemplateAsset = z.infer<typeof templateAssetSchema>
export type TemplateVolume = z.infer<typeof templateVolumeSchema>
export type TemplatePlotline = z.infer<typeof templatePlotlineSchema>
export type TemplateRelationship = z.infer<typeof templateRelationshipSchema>
export type TemplateTask = z.infer<typeof templateTaskSchema>
export type TemplateSkill = z.infer<typeof templateSkillSchema>
export type TemplatePhase = z.infer<typeof templatePhaseSchema>
export type TemplateBeat = z.infer<typeof templateBeatSchema>
export type TemplateRules = z.infer<typeof templateRulesSchema>
