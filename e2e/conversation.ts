import type { Page } from 'playwright-core'
import { type Answer, type ModelServer, startModelServer } from '../backend/models/index.ts'
import { Computer, type Program } from './program.ts'

/** A signed-in author, and a model that says what the test has written for it. */
export class Conversation {
  readonly computer = new Computer()
  program!: Program
  server!: ModelServer
  /** What the model says next; with nothing left, it is "Fine.". */
  answers: Answer[] = []

  async begin(): Promise<void> {
    this.server = await startModelServer({ answers: () => this.answers.shift() ?? { text: ['Fine.'] } })
    await this.start()
    await this.program.signIn('mei')
    await this.program.ask((api, baseUrl) => {
      const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm' } as const
      return api.createModelProvider({ ...provider, baseUrl })
    }, this.server.url)
  }

  /** Also after the program has ended. */
  async start(): Promise<void> {
    this.program = await this.computer.startWithWindows()
  }

  get page(): Page {
    return this.program.page
  }

  /** The assistant beside this novel, in a page that knows what was made since it loaded. */
  async openBeside(novel: string): Promise<void> {
    await this.page.reload()
    await this.page.getByRole('link', { name: novel }).click()
    await this.page.keyboard.press('Control+i')
  }

  async send(text: string, ...script: Answer[]): Promise<void> {
    this.answers = script
    await this.page.getByRole('textbox', { name: 'Message to the assistant' }).fill(text)
    await this.page.keyboard.press('Enter')
  }

  async end(): Promise<void> {
    await this.computer.dispose()
    await this.server?.close()
  }
}

export const log = (page: Page) => page.getByRole('log', { name: 'Conversation' })
