/*
 * Explains in Korean why an assistant run ended without a usable or complete answer, and mostly
 * what to do next: wait, send a follow-up, check settings or choose another model. Causes that
 * call for different actions keep separate texts, such as a conversation too long for the model
 * and a model whose context is too short for the assistant.
 */
import type { runErrors as source } from '../zh-CN/run-errors.ts'

/**
 * outputLimit and budgetExhausted ask the user to send ‘계속’, the same word as the askContinue
 * button in the Korean drafts table. Texts saying that written content or saved changes remain are
 * promises, so they should stay only while the run keeps that content.
 */
export const runErrors = {
  'ai.assistant.runError.outputLimit':
    '답변이 모델의 길이 한도에 이르렀습니다. 쓴 내용은 남아 있습니다. ‘계속’이라고 보내면 이어서 씁니다.',
  'ai.assistant.runError.contentFiltered':
    '모델 제공업체가 나머지 내용을 막았습니다. 쓴 내용은 남아 있습니다.',
  'ai.assistant.runError.emptyAnswer': '모델이 답하지 않았습니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.unusableAnswer':
    '모델의 답변을 사용할 수 없습니다. 다시 시도하거나 다른 모델을 선택하세요.',
  'ai.assistant.runError.answerBrokeOff':
    '답변이 거듭 끊겼습니다. 쓴 내용은 남아 있습니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.quotaExhausted':
    '모델 제공업체의 사용 한도를 다 썼습니다. 충전하거나 설정에서 다른 모델을 고르세요.',
  'ai.assistant.runError.contextTooLong':
    '이 대화는 선택한 모델에 너무 깁니다. 새 대화를 시작하거나 컨텍스트가 더 긴 모델을 고르세요.',
  'ai.assistant.runError.contextTooSmall':
    '선택한 모델의 컨텍스트가 도우미에게 너무 짧습니다. 컨텍스트가 더 긴 모델을 고르세요.',
  'ai.assistant.runError.modelUnavailable':
    '선택한 모델을 사용할 수 없습니다. 설정에서 모델 이름과 주소를 확인하세요.',
  'ai.assistant.runError.schedulerExhausted': '지금은 서비스에 여유가 없습니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.serverBusy': '서비스가 혼잡합니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.providerUnavailable': '모델 제공업체에 장애가 있습니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.unreachable':
    '모델 제공업체에 연결할 수 없습니다. 네트워크와 설정의 주소를 확인하세요.',
  'ai.assistant.runError.accessDenied':
    '모델 제공업체가 이 요청을 거부했습니다. 계정으로 이 모델을 쓸 수 있는지 확인하세요.',
  'ai.assistant.runError.authenticationRequired':
    '모델 제공업체가 API 키를 받아들이지 않습니다. 설정에서 확인하세요.',
  'ai.assistant.runError.invalidRequest': '모델 제공업체가 이 요청을 처리하지 못했습니다.',
  'ai.assistant.runError.budgetExhausted':
    '이번 작업량을 다 썼습니다. 저장한 변경은 남아 있습니다. ‘계속’이라고 보내면 이어서 합니다.',
  'ai.assistant.runError.saveFailed':
    '답변을 이 컴퓨터에 저장할 수 없습니다. 디스크 공간을 확인한 뒤 다시 시도하세요.',
  'ai.assistant.runError.questionUnanswered': 'AI 도우미가 질문에 제때 답하지 않았습니다.',
  'ai.assistant.runError.requestFailed': '요청에 실패했습니다. 잠시 후 다시 시도하세요.',
  'ai.assistant.runError.quote': '“{said}”',
} satisfies Record<keyof typeof source, string>
