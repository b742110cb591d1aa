import type { Language } from '../../../shared/text/index.ts'
import { dialogLanguage } from '../language.ts'
import { QUIT_IDLE_CHECK_MS, QUIT_QUIESCE_DEADLINE_MS } from './limits.ts'
import type { PrepareForExitInput, PrepareForExitResult } from './runtime-lifecycle.ts'

export type QuitAnswer = 'quit' | 'wait' | 'cancel'
type QuitState = 'idle' | 'prompting' | 'waiting_idle' | 'forcing' | 'quitting'

interface QuitCoordinatorDeps {
  /** Conversations with a run that a quit would interrupt. */
  getActiveSessionCount(): number
  showMessageBox(input: { affectedSessionCount: number }): Promise<QuitAnswer>
  prepareForExit(input: Omit<PrepareForExitInput, 'reason'>): Promise<PrepareForExitResult>
  /**
   * Saves what every window holds: the question may have come from one of several, and whoever waited has
   * written on. False keeps the program open.
   */
  saveEditors?(): Promise<boolean>
  /** Asks the application to quit. */
  quit(): void
  shutdownDeadlineMs?: number
  /** Calls `check` again and again, without keeping the process alive; the result stops it. */
  scheduleIdleCheck?(check: () => void): () => void
}

/**
 * Asked by everything that would end the program. While the assistant works the author decides: quit
 * anyway, wait for it, or go on. A boundary may take its default action only when the answer says so.
 */
export class AssistantQuitCoordinator {
  readonly #deps: QuitCoordinatorDeps
  #state: QuitState = 'idle'
  #pendingPrompt: Promise<{ proceed: boolean }> | undefined
  #pendingShutdown: Promise<void> | undefined
  #stopIdleCheck: (() => void) | undefined

  constructor(deps: QuitCoordinatorDeps) {
    this.#deps = deps
  }

  getState(): QuitState {
    return this.#state
  }

  async requestQuit(boundary: 'before-quit' | 'window-close'): Promise<{ proceed: boolean }> {
    switch (this.#state) {
      case 'quitting':
        return { proceed: true }
      case 'forcing':
        await this.#pendingShutdown
        return { proceed: this.getState() === 'quitting' }
      case 'waiting_idle':
        return { proceed: false }
      case 'prompting':
        return this.#pendingPrompt ?? { proceed: false }
      case 'idle':
        break
    }
    if (this.#activeSessionCount() <= 0) {
      if (boundary === 'before-quit') await this.runShutdown({ quitAfterwards: false })
      return { proceed: true }
    }
    this.#pendingPrompt = this.prompt().finally(() => {
      this.#pendingPrompt = undefined
    })
    return this.#pendingPrompt
  }

  async prompt(): Promise<{ proceed: boolean }> {
    this.#state = 'prompting'
    const answer = await this.#ask()
    if (answer === 'cancel') {
      this.#state = 'idle'
    } else if (answer === 'wait') {
      this.#state = 'waiting_idle'
      this.startIdleCheck()
      // The last run may have ended while the question stood.
      this.onRunsChanged()
    } else {
      await this.#saveAndQuit()
    }
    return { proceed: false }
  }

  /** A question that cannot be asked must not keep the program from ending. */
  async #ask(): Promise<QuitAnswer> {
    try {
      return await this.#deps.showMessageBox({ affectedSessionCount: this.#activeSessionCount() })
    } catch {
      return 'quit'
    }
  }

  /** Runs of a database that cannot be read, because it is closed already, no longer count. */
  #activeSessionCount(): number {
    try {
      return this.#deps.getActiveSessionCount()
    } catch {
      return 0
    }
  }

  onRunsChanged(): void {
    if (this.#state !== 'waiting_idle' || this.#activeSessionCount() > 0) return
    this.stopIdleCheck()
    void this.#saveAndQuit()
  }

  #saveAndQuit(): Promise<void> {
    this.#state = 'forcing'
    const saveFirst = async () => {
      const isSaved = (await this.#deps.saveEditors?.().catch(() => true)) ?? true
      if (isSaved) await this.runShutdown({ quitAfterwards: true })
      else this.#state = 'idle'
    }
    this.#pendingShutdown = saveFirst()
    return this.#pendingShutdown
  }

  /** For an author who did not wait to quit after all, but went on with something else. */
  stopWaiting(): void {
    if (this.#state !== 'waiting_idle') return
    this.stopIdleCheck()
    this.#state = 'idle'
  }

  startIdleCheck(): void {
    this.stopIdleCheck()
    this.#stopIdleCheck = this.#deps.scheduleIdleCheck?.(() => this.onRunsChanged())
  }

  stopIdleCheck(): void {
    this.#stopIdleCheck?.()
    this.#stopIdleCheck = undefined
  }

  /** Whatever the shutdown answers, the quit goes on; the lifecycle has logged what failed. */
  async runShutdown({ quitAfterwards }: { quitAfterwards: boolean }): Promise<void> {
    const shutdown = this.#deps.prepareForExit({
      activeWorkPolicy: 'cancel',
      deadlineMs: this.#deps.shutdownDeadlineMs ?? QUIT_QUIESCE_DEADLINE_MS,
    })
    await shutdown.catch(() => {})
    this.#state = 'quitting'
    if (quitAfterwards) this.#deps.quit()
  }
}

export function scheduleQuitIdleCheck(check: () => void): () => void {
  const timer = setInterval(check, QUIT_IDLE_CHECK_MS)
  timer.unref()
  return () => clearInterval(timer)
}

interface QuitDialog {
  title: string
  message: string
  detail: string
  buttons: readonly [string, string, string]
}

const QUIT_DIALOG: Record<Language, QuitDialog> = {
  'zh-CN': {
    title: '仍有 Agent 正在运行',
    message: '有 {count} 个会话的 Agent 仍在运行或等待你的操作。',
    detail: '现在退出会中断这些运行；已生成的内容会保留，但未完成的工具调用与审批会被标记为已中断。',
    buttons: ['仍然退出', '等待 Agent 完成', '取消'],
  },
  'en-US': {
    title: 'An Agent is still running',
    message: '{count} session(s) still have an Agent running or waiting for your input.',
    detail:
      'Quitting now interrupts those runs. Generated content is kept, but unfinished tool calls and approvals are marked interrupted.',
    buttons: ['Quit anyway', 'Wait for Agent', 'Cancel'],
  },
  'ja-JP': {
    title: 'エージェントがまだ実行中です',
    message: '会話{count}件で、エージェントが実行中か、操作を待っています。',
    detail:
      '今終了すると、これらの実行は中断されます。生成された内容は残りますが、終わっていないツールの呼び出しと承認は中断として記録されます。',
    buttons: ['このまま終了', 'エージェントの完了を待つ', 'キャンセル'],
  },
  'ko-KR': {
    title: '에이전트가 아직 실행 중입니다',
    message: '대화 {count}개에서 에이전트가 실행 중이거나 입력을 기다리고 있습니다.',
    detail:
      '지금 종료하면 실행이 중단됩니다. 생성된 내용은 남지만, 끝나지 않은 도구 호출과 승인은 중단됨으로 표시됩니다.',
    buttons: ['그래도 종료', '에이전트 완료 대기', '취소'],
  },
  'vi-VN': {
    title: 'Agent vẫn đang chạy',
    message: '{count} cuộc trò chuyện vẫn có Agent đang chạy hoặc đang chờ bạn.',
    detail:
      'Thoát bây giờ sẽ ngắt các lượt chạy này. Nội dung đã tạo vẫn được giữ, nhưng các lệnh gọi công cụ và yêu cầu duyệt chưa xong sẽ được đánh dấu là bị gián đoạn.',
    buttons: ['Vẫn thoát', 'Chờ Agent hoàn tất', 'Hủy'],
  },
  'th-TH': {
    title: 'เอเจนต์ยังทำงานอยู่',
    message: 'มี {count} การสนทนาที่เอเจนต์ยังทำงานอยู่หรือรอคุณดำเนินการ',
    detail:
      'หากออกตอนนี้ งานเหล่านี้จะถูกขัดจังหวะ เนื้อหาที่สร้างแล้วจะยังอยู่ แต่การเรียกใช้เครื่องมือและการอนุมัติที่ยังไม่เสร็จจะถูกทำเครื่องหมายว่าถูกขัดจังหวะ',
    buttons: ['ออกเลย', 'รอเอเจนต์ทำงานเสร็จ', 'ยกเลิก'],
  },
}

/** The buttons stand in the order quit, wait, cancel. */
export function assistantQuitDialogCopy(locale: string, affectedSessionCount: number) {
  const copy = QUIT_DIALOG[dialogLanguage(locale)]
  return { ...copy, message: copy.message.replace('{count}', String(affectedSessionCount)) }
}
