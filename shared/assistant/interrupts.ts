import { z } from 'zod'

/** Form of the descriptors that the journal keeps; a stored one of another version is refused. */
export const ASSISTANT_INTERRUPT_WIRE_VERSION = 1

const id = z.string().min(1).max(512)

const approvalResponse = z.object({ approved: z.boolean(), reason: z.string().max(4000).optional() })

const question = z.object({
  question: z.string().min(1).max(1000),
  options: z
    .array(z.object({ label: z.string().min(1).max(200), description: z.string().max(1000).optional() }))
    .min(2)
    .max(4),
  variant: z.string().max(64),
})

/**
 * What a run can wait for. The key is the prefix and the call's id; since ids may contain colons, only the prefix is
 * ever split off.
 */
export const INTERRUPTS = {
  documentCommit: {
    definitionId: 'assistant.document-commit',
    keyPrefix: 'document-commit:',
    kind: 'tool-approval',
    payload: z.object({
      toolCallId: id,
      toolName: id,
      path: z.string(),
      revision: z.union([z.string(), z.number()]),
      candidateHash: z.string(),
      targetPath: z.string(),
      kind: z.string(),
      operation: z.string(),
      preview: z.unknown(),
    }),
    response: approvalResponse,
  },
  domainApproval: {
    definitionId: 'assistant.domain-approval',
    keyPrefix: 'domain-approval:',
    kind: 'tool-approval',
    payload: z.object({
      toolCallId: id,
      toolName: id,
      target: z.record(z.string(), z.unknown()).optional(),
    }),
    response: approvalResponse,
  },
  ask: {
    definitionId: 'assistant.ask',
    keyPrefix: 'ask:',
    kind: 'ask',
    payload: z.object({ toolCallId: id, questions: z.array(question).min(1).max(4) }),
    response: z.object({ answers: z.array(z.string()) }),
  },
} as const

export type InterruptName = keyof typeof INTERRUPTS
export type AskQuestion = z.infer<typeof question>
