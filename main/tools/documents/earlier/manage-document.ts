/*
 * Checks the shape of a request to create, replace, edit or delete a document, without touching
 * the document. The strict object rules on each field by itself and refuses unknown keys; the
 * refinement then rules on which optional fields go with which action. Path, revision and
 * operationId are needed for every action, even create.
 */
import { z } from 'zod'
import { documentEdits } from '../edits/edits.ts'

const ACTIONS = ['create', 'replace', 'edit', 'delete'] as const

/** How one tool of an earlier version wrote every document. Whatever is wrong with a request is said at once. */
export const manageDocumentInput = z
  .strictObject({
    action: z.enum(ACTIONS),
    path: z.string().min(1).max(2048),
    revision: z.string().min(1).max(128),
    operationId: z.string().trim().min(1).max(100),
    content: z.string().max(50_000).optional(),
    edits: documentEdits.optional(),
    name: z
      .string()
      .regex(/^[a-z0-9][a-z0-9-]{1,62}$/)
      .optional(),
    description: z.string().trim().min(1).max(800).optional(),
  })
  .superRefine(({ action, content, edits, name, description }, context) => {
    // Fields are compared with undefined, so an empty content counts as given. An "edit" with
    // content but no edits gets two issues, one for each field. A stray description is reported
    // under "name".
    const faults: [isFault: boolean, field: string, message: string][] = [
      [action === 'create' && content === undefined, 'content', 'Create needs body text.'],
      [action === 'create' && name === undefined, 'name', 'Create needs a name.'],
      [action === 'create' && description === undefined, 'description', 'Create needs a description.'],
      [action === 'replace' && content === undefined, 'content', 'Replace needs content.'],
      [action === 'edit' && edits === undefined, 'edits', 'Edit needs exact replacements.'],
      [action !== 'edit' && edits !== undefined, 'edits', 'Only edit uses edits.'],
      [
        action !== 'replace' && action !== 'create' && content !== undefined,
        'content',
        'Omit content for this action.',
      ],
      [
        action !== 'create' && (name !== undefined || description !== undefined),
        'name',
        'Only create uses name and description.',
      ],
    ]
    for (const [isFault, field, message] of faults)
      if (isFault) context.addIssue({ code: 'custom', path: [field], message })
  })
