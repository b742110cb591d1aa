/*
 * Starts a script as a child process and talks with it over Node's message channel. Each question
 * gets a number, under which its resolver waits in a map until the answer with that number
 * arrives; pushes go to the listener of their window instead. An instance exists only after the
 * child has greeted and reported a sound database.
 */
import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import {
  readIpcError,
  type RequestInput,
  type RequestKey,
  type RequestResult,
} from '../../shared/requests/index.ts'
import type { Answer, Question } from './victim.ts'

/**
 * Leaves out the id in each kind of question separately, so { id, read } becomes { read }. A plain
 * Omit on the union would keep only the fields that all kinds share.
 */
type Asked = Question extends infer Kind ? (Kind extends { id: number } ? Omit<Kind, 'id'> : never) : never
type PushListener = (channel: string, payload: unknown) => void

/** A started victim. Whatever was asked of it when it dies is never answered. */
export class Victim {
  readonly #process: ChildProcess
  readonly #answers = new Map<number, (answer: Answer) => void>()
  readonly #windows = new Map<string, PushListener>()
  #nextId = 1

  static async start(script: string, folder: string, wrapper: readonly string[] = []): Promise<Victim> {
    const [program = process.execPath, ...args] = wrapper
    // Without a wrapper, Node runs the script itself. With ['w', '-f'], the command is: w -f node
    // script folder. Advanced serialization carries byte arrays as they are and keeps a result of
    // undefined as a property; JSON would drop it, and tell would never settle.
    const child = fork(script, [folder], {
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      execPath: program,
      execArgv: wrapper.length ? [...args, process.execPath] : [],
    })
    // Without the race against the exit, a child that dies before its greeting would leave this
    // waiting for good.
    const [greeting] = (await Promise.race([
      once(child, 'message'),
      once(child, 'exit').then(() => {
        throw new Error('The victim died before its time')
      }),
    ])) as [Answer]
    if (!('ready' in greeting) || !greeting.isSound) throw new Error('The database of the victim is damaged')
    return new Victim(child)
  }

  private constructor(child: ChildProcess) {
    this.#process = child
    child.on('message', (answer: Answer) => {
      if ('id' in answer) this.#answers.get(answer.id)?.(answer)
      else if ('push' in answer) this.#windows.get(answer.windowId)?.(answer.push, answer.payload)
    })
  }

  listen(windowId: string, listener: PushListener): void {
    this.#windows.set(windowId, listener)
  }

  request<K extends RequestKey>(
    windowId: string,
    channel: K,
    input: RequestInput<K>,
  ): Promise<RequestResult<K>> {
    return this.tell<RequestResult<K>>({ ask: channel, input, windowId })
  }

  tell<T>(question: Asked): Promise<T> {
    const id = this.#nextId++
    return new Promise<T>((resolve, reject) => {
      // Registered before the question is sent, so that the answer finds its resolver.
      this.#answers.set(id, (answer) => {
        this.#answers.delete(id)
        if ('result' in answer) resolve(answer.result as T)
        else if ('error' in answer) reject(refusalOf(answer))
      })
      // A process that has just been killed takes no more questions; nobody waits for the answer either.
      this.#process.send({ id, ...question }, () => {})
    })
  }

  async kill(): Promise<void> {
    // A process ended by a signal has no exit code, so both fields are needed to see that it is
    // gone. Waiting for a second exit would never end.
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return
    const gone = once(this.#process, 'exit')
    this.#process.kill('SIGKILL')
    await gone
    // What ran under a wrapper outlives it, and ends when nobody talks to it any more.
    if (this.#process.connected) this.#process.disconnect()
  }
}

/**
 * Rebuilds the error from its text. If the text holds no record, the text itself becomes the
 * message and the code sent beside it is used.
 */
function refusalOf({ error, code }: { error: string; code?: string }): Error {
  const record = readIpcError(error)
  return Object.assign(new Error(record?.message ?? error), {
    code: record?.code ?? code,
    details: record?.details,
  })
}
