/** Why an answer ended early: one text for each row of `RUN_ERRORS`. */
export const runErrors = {
  'ai.assistant.runError.outputLimit': '回答达到了模型的长度上限。已写的内容都在，发送「继续」即可接着写。',
  'ai.assistant.runError.contentFiltered': '模型供应商扣下了后面的内容。已写的内容都在。',
  'ai.assistant.runError.emptyAnswer': '模型没有回答，请稍后重试。',
  'ai.assistant.runError.unusableAnswer': '模型没有给出可用的内容。请重试，或换一个模型。',
  'ai.assistant.runError.answerBrokeOff': '回答一再中断。已写的内容都在，请稍后重试。',
  'ai.assistant.runError.quotaExhausted': '模型供应商的额度用完了。请充值，或在设置里换一个模型。',
  'ai.assistant.runError.contextTooLong':
    '这个会话对所选模型来说太长了。请开始新会话，或换一个上下文更长的模型。',
  'ai.assistant.runError.contextTooSmall': '所选模型的上下文太短，助手用不了。请换一个上下文更长的模型。',
  'ai.assistant.runError.modelUnavailable': '所选的模型无法使用。请在设置里检查模型名称和地址。',
  'ai.assistant.runError.schedulerExhausted': '服务暂时没有余力，请稍后重试。',
  'ai.assistant.runError.serverBusy': '服务太忙，请稍后重试。',
  'ai.assistant.runError.providerUnavailable': '模型供应商出了故障，请稍后重试。',
  'ai.assistant.runError.unreachable': '无法连接模型供应商。请检查网络和设置里的地址。',
  'ai.assistant.runError.accessDenied': '模型供应商拒绝了这次请求。请检查你的账号能否使用这个模型。',
  'ai.assistant.runError.authenticationRequired': '模型供应商不接受你的 API Key。请在设置里检查。',
  'ai.assistant.runError.invalidRequest': '模型供应商无法处理这次请求。',
  'ai.assistant.runError.budgetExhausted': '这一轮的工作量用完了。已存好的改动都在，发送「继续」即可接着做。',
  'ai.assistant.runError.saveFailed': '回答无法保存到这台电脑。请检查磁盘空间后重试。',
  'ai.assistant.runError.requestFailed': '请求失败，请稍后重试。',
  'ai.assistant.runError.quote': '“{said}”',
}
