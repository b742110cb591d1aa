/** Opens every message that the program writes in the author's place, so that the model can tell them apart. */
const RUNTIME_SOURCE = '[message_source {"version":1,"origin":"runtime"}]'

const RECOVERY_INSTRUCTION = {
  'zh-CN':
    '刚才中断过。你的上一条消息如果停在半句，或以 [unfinished] 结尾，就从断开的地方接着写，两段连起来要读得通：不重复，不道歉，不提中断。已有结果的调用，直接用它的结果。然后做完作者要的事。',
  'en-US':
    "There was a break. If your last message stops in mid-sentence or ends with [unfinished], write on from that very place, beginning with the space if one is due, so that both parts read as one: repeat nothing, apologize for nothing, don't mention the break. Use the results that calls already have. Then finish what the author asked for.",
}

/** Behind an answer that broke off. */
export const recoveryInstruction = (language: 'zh-CN' | 'en-US'): string =>
  `${RUNTIME_SOURCE}\n${RECOVERY_INSTRUCTION[language]}`

/** For calls that ended with their run. */
export const UNSETTLED_CALL = {
  'zh-CN': {
    committed: '已存好，不用重做。',
    notStarted: '没有执行，什么都没改。还需要就重新调用。',
    unknown: '不知道生效没有。先查清，再决定要不要重做。',
  },
  'en-US': {
    committed: "Saved; don't repeat it.",
    notStarted: "Didn't run; nothing changed. Call again if it is still needed.",
    unknown: 'It may have taken effect. Find out before you repeat it.',
  },
}
