/*
 * Turns the texts of skills and references into description and body and back, and checks them.
 * Both parsers share one split into header and body, then apply their own limits to the trimmed
 * parts. The link check needs the complete set of references, because a local link holds only if
 * its target is in that set. Faults are thrown as DocumentError, often with an issue that names
 * the field to correct.
 */
import { lexer, walkTokens } from 'marked'
import {
  countCharacters,
  REFERENCE_DESCRIPTION_MAX_CHARS,
  SKILL_BODY_MAX_CHARS,
  SKILL_DESCRIPTION_MAX_CHARS,
  type SkillReferenceText,
} from '../../../shared/skills/index.ts'
import { DocumentError } from '../../assistant/calls/index.ts'
import { AppIpcError } from '../../ipc/index.ts'
import { checkSkillReferences, type SkillBudget } from '../../skills/index.ts'
import { parseDocumentYaml, serializeDocumentYaml } from '../yaml/parse.ts'

// The texts of a skill as the assistant reads and writes them: a header that says when it applies, then the instructions.
// Its name, and whom it serves, are not the text's to say.

const MAX_HEADER_CHARS = 8000

export interface SkillText {
  description: string
  bodyMarkdown: string
}

/**
 * The closing --- is joined straight to the YAML, which must therefore end in a line break. In the
 * body, \r\n and a lone \r become \n.
 */
export const serializeSkillText = ({ description, bodyMarkdown }: SkillText): string =>
  `---\n${serializeDocumentYaml({ description })}---\n${bodyMarkdown.replace(/\r\n?/g, '\n')}`

/**
 * An empty description passes the first check and is caught by the second, so it gets the code
 * "required".
 */
export function parseSkillText(text: string): SkillText {
  const { description, body } = splitHeader(text)
  if (/[\r\n]/.test(description) || countCharacters(description) > SKILL_DESCRIPTION_MAX_CHARS)
    throw invalid(
      'Skill description must be a bounded single line.',
      'invalid_description',
      'frontmatter.description',
      `One line of at most ${SKILL_DESCRIPTION_MAX_CHARS} characters.`,
    )
  if (!description)
    throw invalid(
      'Skill description is required.',
      'required',
      'frontmatter.description',
      'Write a concise trigger/purpose.',
    )
  if (!body || countCharacters(body) > SKILL_BODY_MAX_CHARS)
    throw invalid(
      `Skill body must contain 1 to ${SKILL_BODY_MAX_CHARS} Unicode characters.`,
      'invalid_body',
      'body',
      'Write or shorten the Markdown body.',
    )
  return { description, bodyMarkdown: body }
}

/**
 * Unlike the description of a skill, that of a reference may run over several lines.
 */
export function parseReferenceText(text: string): SkillText {
  const { description, body } = splitHeader(text)
  if (!description || countCharacters(description) > REFERENCE_DESCRIPTION_MAX_CHARS || !body)
    throw invalid(
      'Reference needs a description frontmatter field and a nonempty Markdown body.',
      'reference_content',
      'content',
      'Read the reference example and fill both parts.',
    )
  return { description, bodyMarkdown: body }
}

function splitHeader(given: string): { description: string; body: string } {
  const text = given.replace(/\r\n?/g, '\n')
  if (!text.startsWith('---\n'))
    throw new DocumentError(
      'INVALID_FRONTMATTER',
      'Start with --- on its own line, then YAML fields, then another --- line.',
    )
  // The search starts behind the opening line, which takes four characters. For the lines ---,
  // description: x, --- and Body, end is 18, and the body starts at 23, behind the five characters
  // of the closing mark.
  const end = text.indexOf('\n---\n', 4)
  if (end < 0)
    throw new DocumentError(
      'INVALID_FRONTMATTER',
      'Close the YAML header with --- on its own line before writing Markdown.',
    )
  // With the end of the first line: faults are told by the lines of the whole text.
  const header = parseDocumentYaml(text.slice(3, end + 1), MAX_HEADER_CHARS + 1)
  // A null header counts as one without fields, and a list would have its indexes as names, so
  // both are refused below.
  const fields = Object.entries((header ?? {}) as Record<string, unknown>)
  const [[name, description] = []] = fields
  if (fields.length !== 1 || name !== 'description' || typeof description !== 'string')
    throw invalid(
      'Correct the skill frontmatter fields.',
      'invalid_fields',
      'frontmatter',
      'The header holds description alone, as a text.',
    )
  // Either part may be empty after trimming; refusing that is left to the two parsers.
  return { description: description.trim(), body: text.slice(end + 5).trim() }
}

/** All that skills say of themselves in each request has one limit. */
export function assertRoom(budget: SkillBudget | undefined): void {
  if (!budget || budget.fits) return
  throw new DocumentError(
    'SKILL_BUDGET',
    `Resident skill descriptions exceed ${budget.budgetChars} characters. Shorten the description or ask the author to disable a skill.`,
    {
      issues: [
        {
          code: 'budget',
          field: 'frontmatter.description',
          message: `Used ${budget.usedChars}, candidate ${budget.candidateChars}.`,
        },
      ],
    },
  )
}

/**
 * Only builds the error. The throw stays with the caller, where TypeScript can see that the code
 * ends.
 */
const invalid = (message: string, code: string, field: string, help: string) =>
  new DocumentError('VALIDATION_FAILED', message, { issues: [{ code, field, message: help }] })

/**
 * Whoever writes a skill hears what is wrong with its references before its author is asked. `written` are those whose links
 * count: a dead one in another text is mended there.
 */
export function assertReferences(
  bodyMarkdown: string,
  references: readonly SkillReferenceText[],
  written = references,
): void {
  try {
    checkSkillReferences(references)
  } catch (error) {
    // Code and message are kept, so callers meet a DocumentError here as well; other errors pass
    // on unchanged.
    if (error instanceof AppIpcError) throw new DocumentError(error.code, error.message)
    throw error
  }
  // A link to another text of the skill leads to one that is there.
  const targets = new Set(['SKILL.md', ...references.map(({ name }) => `references/${name}.md`)])
  // Links resolve from where their text lies. In the skill's body references/tone.md is right,
  // while inside a reference the same path would mean references/references/tone.md and fail;
  // there it is tone.md. The name source.md merely supplies the folder.
  assertLinks(bodyMarkdown, '/SKILL.md', targets)
  for (const reference of written) assertLinks(reference.bodyMarkdown, '/references/source.md', targets)
}

function assertLinks(markdown: string, from: string, targets: ReadonlySet<string>): void {
  // The walk reaches nested tokens, so a link inside a list is found too. The first bad link ends
  // it by throwing.
  void walkTokens(lexer(markdown), (token) => {
    if (token.type !== 'link' && token.type !== 'image') return
    const href = token.href as string
    const path = href.split('#')[0]
    // A link to a heading of the same text has no path, and one with a scheme such as mailto: or a
    // leading // leads outside the skill, so neither is checked.
    if (!path || /^([a-z][a-z\d+.-]*:|\/\/)/i.test(href)) return
    let target: string
    try {
      // The host only makes relative paths resolvable; nothing is requested. Decoding lets
      // my%20notes.md match a reference named my notes, and a broken escape such as %zz throws and
      // ends in the catch.
      target = decodeURIComponent(new URL(path, `https://skill.invalid${from}`).pathname.slice(1))
    } catch {
      throw new DocumentError('MISSING_REFERENCE', 'Correct the malformed local reference link.')
    }
    if (targets.has(target)) return
    throw new DocumentError(
      'MISSING_REFERENCE',
      'A local Markdown link does not resolve inside this skill package.',
      {
        issues: [
          {
            code: 'missing_reference',
            field: 'body',
            message: `Create or correct ${href.slice(0, 160)} in the references array.`,
          },
        ],
      },
    )
  })
}
