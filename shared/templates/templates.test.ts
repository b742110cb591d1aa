/*
 * Pins down how a template's text is rendered, how a whole template is resolved, and which faults
 * are found before saving or before making a novel. Small builders give valid parts, and most
 * cases of whole templates start from `LOVE` and replace just what they are about. Faults are
 * compared by code, and by path where the author is led to a place, so their wording can change
 * freely. `resolveTemplate` throws its first fault, while `listTemplateIssues` and
 * `listNovelFaults` return lists.
 */
import { expect, test } from 'vitest'
import {
  listNovelFaults,
  listTemplateIssues,
  renderTemplate,
  resolveTemplate,
  type TemplateError,
  templateReferences,
  type TemplateSection,
  type TemplateStructure,
} from './index.ts'

/**
 * `nested(2)` is `{% if a %}{% if a %}x{% endif %}{% endif %}`. Depth 20 must still render and 21
 * must fail, which fixes the limit from both sides.
 */
const nested = (depth: number) => '{% if a %}'.repeat(depth) + 'x' + '{% endif %}'.repeat(depth)

// The unknown `none` does no harm in a branch that is not taken. Single braces and percent signs
// stay as text, and of `{{%` the first brace does too.
test.each([
  ['{{hero}} and {{ \n hero }}', 'Wren and Wren'],
  ['{%if a%}yes{%else%}{{none}}{%endif%}', 'yes'],
  ['{% if b %}{{none}}{% endif %}100 % {a}', '100 % {a}'],
  ['{{% if a %}x{% endif %}', '{x'],
  [nested(20), 'x'],
  ['{{odd}}', '{{b}}'],
])('%s becomes %s', (text, expected) => {
  // `odd` holds `{{b}}`, which must come out as it is: a value is put in once and not rendered
  // again.
  expect(renderTemplate(text, { hero: 'Wren', odd: '{{b}}' }, { a: true, b: false })).toBe(expected)
})

// `constructor` and `toString` exist on every plain object by inheritance, so a bare lookup would
// find them; they have to count as missing. So does `blank`, whose value is a single space.
test.each([
  ['{{hero.name}}', 'malformedDirective'],
  ['{{{hero}}}', 'malformedDirective'],
  ['Dear {{hero', 'malformedDirective'],
  ['lone }}', 'malformedDirective'],
  ['{% If a %}{% endif %}', 'malformedDirective'],
  [nested(21), 'nestedTooDeeply'],
  ['{% if a %}{% else %}{% else %}{% endif %}', 'unexpectedElse'],
  ['{% endif %}', 'unexpectedEndif'],
  ['{% if a %}', 'unclosedCondition'],
  ['{{constructor}}', 'valueMissing'],
  ['{{blank}}', 'valueMissing'],
  ['{% if toString %}x{% endif %}', 'choiceMissing'],
])('%s is refused: %s', (text, code) => {
  expect(() => renderTemplate(text, { blank: ' ' }, { a: true })).toThrow(expect.objectContaining({ code }))
})

test('a text names what it needs in the order of reading', () => {
  // `x` stands in both branches but is named once, and both branches are read, since no choice has
  // been made yet.
  const text = '{% if a %}{{x}}{% else %}{{y}}{{x}}{% endif %}{{z}}'
  expect(templateReferences(text)).toEqual({ parameters: ['x', 'y', 'z'], choices: ['a'] })
})

/**
 * Leaves `defaultEnabled` out, so such a choice is on unless a test switches it off. `part` is
 * spread last and wins over the defaults.
 */
const choice = (id: string, part: Partial<NonNullable<TemplateStructure['choices']>[number]> = {}) => ({
  id,
  kind: 'omittable' as const,
  label: id,
  purpose: id,
  question: id,
  targetIds: [],
  dependsOn: [],
  ...part,
})
const person = (id: string, name = id, part = {}) => ({ id, name, type: 'character' as const, ...part })
/**
 * Its content needs `hero`, so a structure tested with it has to declare that parameter. The id
 * `price` is used below to provoke a repeated id.
 */
const method = (part: Partial<TemplateSection> = {}): TemplateSection => ({
  id: 'price',
  kind: 'method',
  category: 'conflict',
  title: 'The price',
  content: '{{hero}} pays.',
  ...part,
})

/** A hero who may fall in love. */
const LOVE: TemplateStructure = {
  scaffoldVersion: 2,
  summary: '{{hero}} looks for the truth.',
  useCases: [],
  templateParameters: [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' }],
  choices: [choice('romance'), choice('wedding', { dependsOn: ['romance'] })],
  assetTemplates: {
    characters: [person('hero', '{{hero}}'), person('lover', 'Ash', { when: 'romance' })],
  },
  relationshipsTemplate: [{ id: 'love', when: 'romance', from: 'hero', to: 'lover', label: 'loves' }],
}
/**
 * Gives the names of the characters that are left, after their variables were filled in.
 */
const names = (structure: TemplateStructure, values = {}, selections = {}) =>
  resolveTemplate(structure, [method()], values, selections).structure.assetTemplates?.characters?.map(
    ({ name }) => name,
  )

test('what is switched off goes with all that belongs to it', () => {
  // Nothing is selected, so both choices follow their default and Ash stays.
  expect(names(LOVE, { hero: 'Lin' })).toEqual(['Lin', 'Ash'])
  // `wedding` has to go as well, because it depends on `romance`; alone, `romance: false` is
  // refused.
  expect(names(LOVE, {}, { romance: false, wedding: false })).toEqual(['Wren'])
  const { structure, sections } = resolveTemplate(LOVE, [method()], { hero: 'Lin' })
  // `hero"?:` finds `hero` as a key only. The id `"hero"` may stay as a value, since relationships
  // point to it.
  expect(JSON.stringify(structure)).not.toMatch(/when|hero"?:|templateParameters|choices/)
  expect(sections[0]!.content).toBe('Lin pays.')
})

// In the second case the bond has no `when`, so it outlives the lover it leads to. In the last one
// the beat names the section `gone`, while the only section is `price`.
test.each<[string, Partial<TemplateStructure>, Record<string, string>, Record<string, boolean>, string]>([
  ['a part without which another one is lost', {}, {}, { romance: false }, 'dependencyOmitted'],
  [
    'one end of a relationship',
    { relationshipsTemplate: [{ id: 'love', from: 'hero', to: 'lover', label: 'loves' }] },
    {},
    { romance: false, wedding: false },
    'relationshipUnresolved',
  ],
  ['a value that nobody asks for', {}, { villain: 'X' }, {}, 'parameterUnknown'],
  ['a value that is a sign', {}, { hero: '{{x}}' }, {}, 'directivesLeft'],
  [
    'a mechanism on which a beat rests',
    { beats: [{ id: 'b', sectionId: 'gone', label: 'b', role: 'setup', start: 0, end: 1, after: [] }] },
    {},
    {},
    'mechanismOmitted',
  ],
])('no novel loses %s', (_what, part, values, selections, code) => {
  // The spread is shallow: a list in `part` replaces the one of `LOVE` and is not added to it.
  expect(() => resolveTemplate({ ...LOVE, ...part }, [method()], values, selections)).toThrow(
    expect.objectContaining({ code }),
  )
})

const template = (part: Partial<TemplateStructure> = {}, sections = [method()]) => ({
  title: 'Love',
  sections,
  structure: { ...LOVE, ...part },
})
/**
 * Starts at 5 and ends at 10 unless told otherwise, so an `end` of 1 lies before the start.
 */
const beat = (id: string, after: string[], end = 10) => ({
  id,
  label: id,
  role: 'setup' as const,
  start: 5,
  end,
  after,
})

// Numbers in a path are positions in the lists: `structure.choices.1.dependsOn` is the second
// choice, where the circle closes. Cases that replace the characters also empty the relationships,
// whose ends would otherwise be lost. The drafts are `unknown` because a draft may break the
// schema, as the title of 301 units does.
test.each<[string, unknown, string, string]>([
  [
    'nothing for a novel',
    template({ assetTemplates: {}, relationshipsTemplate: [] }),
    'noProducts',
    'structure',
  ],
  [
    'a variable that is not declared',
    template({ summary: '{{villain}}' }),
    'parameterUndeclared',
    'structure.summary',
  ],
  ['a lone closing sign', template({ summary: 'a }}' }), 'malformedDirective', 'structure.summary'],
  [
    'a time in place of a choice',
    template({
      assetTemplates: { characters: [person('a', 'a', { when: 'in winter' })] },
      relationshipsTemplate: [],
    }),
    'whenUnknown',
    'structure.assetTemplates.characters.0.when',
  ],
  [
    'choices that need each other',
    template({ choices: [choice('romance', { dependsOn: ['b'] }), choice('b', { dependsOn: ['romance'] })] }),
    'choiceCycle',
    'structure.choices.1.dependsOn',
  ],
  [
    'an id that a section has',
    template({ tasksTemplate: [{ id: 'price', title: 't', goal: 'g' }] }),
    'identityRepeated',
    'structure.tasksTemplate.0',
  ],
  [
    'a bond with nobody',
    template({ relationshipsTemplate: [{ id: 'r', from: 'hero', to: 'nobody', label: 'x' }] }),
    'relationshipEnd',
    'structure.relationshipsTemplate.0.to',
  ],
  [
    'a mechanism that can be left out',
    template({}, [method({ when: 'romance', mechanismRole: 'core' })]),
    'sectionOmitted',
    'sections.0.when',
  ],
  [
    'a section with a strange variable',
    template({}, [method({ content: '{{x}}' })]),
    'sectionReference',
    'sections.0.content',
  ],
  [
    'beats in a circle',
    template({ beats: [beat('a', ['b']), beat('b', ['a'])] }),
    'timelineCycle',
    'structure.beats',
  ],
  ['a beat that ends early', template({ beats: [beat('a', [], 1)] }), 'timelineEnd', 'structure.beats.0.end'],
  ['no title', { ...template(), title: ' ' }, 'empty', 'title'],
  ['a title without end', { ...template(), title: 'x'.repeat(301) }, 'tooLong', 'title'],
])('a template with %s can not be saved, and its author is led there', (_what, draft, code, place) => {
  // Asks only that this pair is among the issues; one mistake may bring others with it.
  expect(listTemplateIssues(draft).map((issue) => [issue.code, issue.path.join('.')])).toContainEqual([
    code,
    place,
  ])
})

// Guards the cases above: the plain template has no issues, so what they find comes from the part
// they change.
test('a template that fits together has nothing to mend', () => {
  expect(listTemplateIssues(template())).toEqual([])
})

test('what a novel refuses is told beforehand, all of it', () => {
  // Each fault is planted once. `{{hero}}` becomes Wren, which equals `wren` but for the capital;
  // `Sisters` and `sisters` join the same two, while `rivals` between them is allowed; `d` leads
  // from the hero to the hero. The volume has a title only when `romance` is off.
  const structure: TemplateStructure = {
    ...LOVE,
    assetTemplates: {
      characters: [person('hero', '{{hero}}'), person('other', 'wren', { importance: 2 }), person('x', ' ')],
    },
    relationshipsTemplate: [
      { id: 'a', from: 'hero', to: 'other', label: 'Sisters' },
      { id: 'b', from: 'hero', to: 'other', label: 'rivals' },
      { id: 'c', from: 'hero', to: 'other', label: 'sisters' },
      { id: 'd', from: 'hero', to: 'hero', label: 'knows' },
    ],
    volumesOutlineTemplate: [
      { id: 'v', volumeNumber: 1, title: '{% if romance %}{% else %}Alone{% endif %}' },
    ],
  }
  // The check takes the resolved structure, since names and titles are known only once values and
  // choices are in.
  const faults = (selections = {}): TemplateError[] =>
    listNovelFaults(resolveTemplate(structure, [], {}, selections).structure)
  // `toEqual` holds the order too: assets, then relationships, then volumes.
  expect(faults().map(({ code }) => code)).toEqual([
    'assetRepeated',
    'assetImportance',
    'assetUnnamed',
    'relationshipRepeated',
    'relationshipToItself',
    'volumeUntitled',
  ])
  // With `romance` off the other branch gives the title `Alone`, so that fault has to vanish.
  expect(faults({ romance: false, wedding: false }).map(({ code }) => code)).not.toContain('volumeUntitled')
})
