import type { Page } from 'playwright-core'
import { type Answer, type ModelServer, startModelServer } from '../backend/models/index.ts'
import type { ChatMessage } from '../backend/models/script.ts'
import { Computer, type Program } from './program.ts'
import { openWritingRoom } from './writing-room.ts'

/** A signed-in author, and a model that says what the test has written for it. */
export class Conversation {
  readonly computer = new Computer({ isSignedIn: true })
  program!: Program
  server!: ModelServer
  /** What the model says next; with nothing left, it is "Fine.". */
  answers: Answer[] = []
  /** Where several speak at once: what each says, by what it was told. */
  speak: ((messages: readonly ChatMessage[]) => Answer) | undefined
  /** What it says to the program itself, in their order, where a test has anything for that. */
  asides: Answer[] | undefined

  async begin(): Promise<void> {
    this.server = await startModelServer({
      answers: (messages) => this.speak?.(messages) ?? this.answers.shift() ?? { text: ['Fine.'] },
      asides: this.asides,
    })
    await this.start()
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
    await openWritingRoom(this.page, novel)
    await openAssistant(this.page)
  }

  async send(text: string, ...script: Answer[]): Promise<void> {
    await untilAnswered(this.page)
    this.answers = script
    await messageField(this.page).fill(text)
    await this.page.keyboard.press('Enter')
  }

  async end(): Promise<void> {
    await this.computer.dispose()
    await this.server?.close()
  }
}

/** An answer that has not ended would take what the model is to say next, and the page would keep the message. */
export const untilAnswered = (page: Page) =>
  page
    .locator('[data-assistant-composer-area]')
    .getByRole('button', { name: /^(Send|Gửi)$/ })
    .waitFor()

export const messageField = (page: Page) =>
  page.getByRole('textbox', { name: /^(Message to the assistant|Tin nhắn cho trợ lý)$/ })

/** Where the assistant was open before, it opens by itself, a little later than the page: the keys may then close it. */
export async function openAssistant(page: Page): Promise<void> {
  while (!(await messageField(page).isVisible())) {
    await page.keyboard.press('Control+i')
    await messageField(page)
      .waitFor({ timeout: 5000 })
      .catch(() => {})
  }
}

/** How an author says yes or no to a proposal, whatever it is about. */
export const YES = /^(Approve|Use this version|Change it|Write it like this)$/
export const NO = /^(Reject|Keep mine|Leave it|Leave it empty|Not yet)$/

export const log = (page: Page) => page.getByRole('log', { name: 'Conversation' })
