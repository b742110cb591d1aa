import OpenAI from 'openai'
import type { RequestBody } from '../transport/fitting.ts'
import { asBody } from '../transport/long-body.ts'

/** Leaves it to our own way to the line to write the text of a request. */
export class ModelClient extends OpenAI {
  /** Servers are told it. */
  static override get name(): string {
    return super.name
  }

  protected override async prepareOptions(options: Parameters<OpenAI['prepareOptions']>[0]): Promise<void> {
    options.body = asBody(options.body as RequestBody)
  }

  protected override async prepareRequest(
    request: RequestInit,
    { options }: Parameters<OpenAI['prepareRequest']>[1],
  ): Promise<void> {
    request.body = options.body as BodyInit
  }
}
