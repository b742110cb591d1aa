// What the program says to the model while a run works.

/** Opens every message that the program writes in the author's place, so that the model can tell them apart. */
const RUNTIME_SOURCE = '[message_source {"version":1,"origin":"runtime"}]'

/**
 * RUNTIME_SOURCE isn't exported, so other modules get the mark through this function. The mark
 * takes the first line and the text starts on the second: runtimeNotice('Saved.') gives the mark,
 * a line break and "Saved." The text goes in unchanged, and an empty one still yields the mark
 * with its line break. Pass a text once only, or the mark stands in it twice.
 */
export const runtimeNotice = (text: string): string => `${RUNTIME_SOURCE}\n${text}`

/** Behind prose whose run ended before it did. */
export const UNFINISHED_PROSE = '[unfinished]'

/**
 * Rules for a model that takes up work after a break. A write whose effect is unknown has to be
 * looked up first, because a blind repeat could apply it twice; one that is committed needs no
 * second call. The last sentence explains why older effects show up as a number: the model must
 * not conclude from a missing entry that the work was never done.
 */
export const WORK_STATE_INSTRUCTION =
  'Internal recovery only. Do not narrate receipts, IDs, revisions or routine retries. Committed writes need no repeat; inspect unknown effects before retrying. Older settled effects are summarized by count.'

/**
 * Both recovery texts spell out [unfinished] instead of using UNFINISHED_PROSE, so changing that
 * constant means changing them too, or the model won't know the mark it is to write on from. The
 * notes differ in what may be repeated: after rejected, not_started and failed_before_commit
 * nothing has changed; after the two unknown ones the model must look first. wrapup belongs to a
 * reply without tools and says so, since a call could no longer run. refusalReason and
 * lateCorrectionPrefix are only beginnings, and their text follows directly.
 */
export const RUN_COPY = {
  'zh-CN': {
    recovery:
      '刚才中断过。你的上一条消息如果停在半句，或以 [unfinished] 结尾，就从断开的地方接着写，两段连起来要读得通：不重复，不道歉，不提中断。已有结果的调用，直接用它的结果。然后做完作者要的事。',
    silence:
      '上一条模型响应已结束，但没有交付可用正文。基于已提交的历史继续原任务并完成最终答复，将答复写入正文。复用已完成的工具结果，不得重复已生效的操作。',
    wrapup:
      '这一轮的工作量用完了：这是最后一次回复，没有工具可用。先用手头的结果回答作者，再用一两句说清什么存好了，什么没做，接下来从哪里继续。有工具结果为证的，才说做完了。',
    markers: {
      cancelled: '作者停止了上面的回答。新消息要你继续，才接着做。已存好的改动有效。',
      error: '上面的回答因故障中断。已存好的改动有效。',
      interrupted: '上面的回答因程序关闭而中断。已存好的改动有效。',
    },
    notes: {
      rejected: '作者没有同意，什么都没改。',
      committed: '已存好，不用重做。',
      not_started: '没有执行，什么都没改。还需要就重新调用。',
      failed_before_commit: '失败，什么都没改。先解决原因，再重新调用。',
      unknown_write: '不知道存好没有。先读现在的内容，再决定要不要重做。',
      unknown_external: '不知道生效没有。先查清，再决定要不要重做。',
    },
    templatePlan: {
      ready_for_review:
        '建书方案「{title}」在等作者确认，作品还没有创建。作者要改，就再用 prepare_template_plan，只交变化的部分。',
      cancelled: '作者取消了建书方案「{title}」。',
      completed: '作者确认了建书方案「{title}」，作品已经建好。之后的改动直接改这部作品。',
    },
    refusalReason: '作者拒绝反馈：',
    lateCorrectionPrefix: '后来才有结果， ',
    versionChosen: '作者换上了另一版，章节里现在是那一版，不是你写的这一版。要接着写或改，先读现在的正文。',
    obsoleteDocumentApproval: '作者先前同意的不是现在这份内容。读过最新内容，再提一次。',
    obsoleteApproval: '先前的同意对这次调用不再有效。还需要就重新提出。',
  },
  'en-US': {
    recovery:
      "There was a break. If your last message stops in mid-sentence or ends with [unfinished], write on from that very place, beginning with the space if one is due, so that both parts read as one: repeat nothing, apologize for nothing, don't mention the break. Use the results that calls already have. Then finish what the author asked for.",
    silence:
      'Your last response ended without any text. Go on with the task from what stands above, and write the final answer as text. Use the results that calls already have, and repeat nothing that has taken effect.',
    wrapup:
      'This run\'s budget is spent: this is its last reply, and there are no tools. Answer the author from the results you have. Then say in a sentence or two what is saved, what isn\'t done and where to go on. Say "done" only where a tool result shows it.',
    markers: {
      cancelled:
        'The author stopped the answer above. Go on with it only if a new message asks for that. Saved changes stand.',
      error: 'The answer above ended in a failure. Saved changes stand.',
      interrupted: 'The program closed during the answer above. Saved changes stand.',
    },
    notes: {
      rejected: 'The author refused this; nothing changed.',
      committed: "Saved; don't repeat it.",
      not_started: "Didn't run; nothing changed. Call again if it is still needed.",
      failed_before_commit: 'Failed; nothing changed. Mend the cause before you call again.',
      unknown_write: 'It may have been saved. Read what is there now before you repeat it.',
      unknown_external: 'It may have taken effect. Find out before you repeat it.',
    },
    templatePlan: {
      ready_for_review:
        'The novel plan "{title}" awaits the author\'s yes; there is no novel yet. For changes call prepare_template_plan again, with only what changes.',
      cancelled: 'The author has cancelled the novel plan "{title}".',
      completed:
        'The author has confirmed the novel plan "{title}", and the novel stands. Whatever changes now changes that novel.',
    },
    refusalReason: 'The author said: ',
    lateCorrectionPrefix: 'Settled later, ',
    versionChosen:
      'The author has put another version in its place: the chapter no longer says what you wrote here. Read it before you write on or change it.',
    obsoleteDocumentApproval:
      'The author approved an earlier state. Read the current one and propose the change again.',
    obsoleteApproval:
      'The earlier approval no longer covers this call. Propose it again if it is still needed.',
  },
} as const
