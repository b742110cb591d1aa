/*
 * Korean texts for erasing the app's data on this computer: the settings entry, the typed
 * confirmation, the reasons for refusing, the progress screen and the notice shown afterwards. The
 * blocked texts each state that nothing was erased or changed, while the notice texts report how a
 * reset ended. The busy texts name running work, such as an export or voice input, that a reset
 * has to wait for.
 */
import type { device as source } from '../zh-CN/device.ts'

/**
 * The phrase label shows {phrase} followed by the particle 를, which is right because the confirm
 * phrase 이 컴퓨터 지우기 ends in a vowel; a phrase ending in a consonant would need 을. The facts text
 * puts its four numbers after colons, so no counter word or particle depends on them. The keywords
 * entry is a list of words parted by spaces, not a sentence.
 */
export const device = {
  'settings.tab.local': '이 컴퓨터',
  'settings.dataReset.title': '이 기기의 앱 초기화',
  'settings.dataReset.description':
    '이 컴퓨터에 있는 모든 계정의 작품과 설정을 지웁니다. 클라우드에 있는 데이터는 그대로입니다.',
  'settings.dataReset.uninstallNote': '앱을 제거해도 지워지지 않습니다.',
  'settings.dataReset.keywords': '지우기 삭제 초기화 데이터 제거 재설정 양도',
  'settings.dataReset.action': '초기화…',
  'settings.dataReset.confirmTitle': '이 기기의 앱을 초기화할까요?',
  'settings.dataReset.confirmIntro': '이 컴퓨터의 데이터를 모두 지운 다음 앱을 다시 시작합니다.',
  'settings.dataReset.confirmAction': '초기화',
  'settings.dataReset.confirmPhrase': '이 컴퓨터 지우기',
  'settings.dataReset.phraseLabel': '확인하려면 ‘{phrase}’를 입력하세요',
  'settings.dataReset.bullet.everything': '모든 계정의 작품, 그림, 설정이 지워집니다.',
  'settings.dataReset.bullet.cloud':
    '동기화된 작품은 클라우드에 남습니다. 로그인하면 다시 가져올 수 있습니다.',
  'settings.dataReset.bullet.neverSynced': '한 번도 동기화하지 않은 것은 되돌릴 수 없습니다.',
  'settings.dataReset.facts':
    '이 컴퓨터의 작품: {projects}, 계정: {accounts}. 아직 동기화되지 않은 변경: {pending}. 이 컴퓨터에만 있는 그림: {media}.',
  'settings.dataReset.factsUnavailable': '이 컴퓨터의 작품 수를 확인할 수 없습니다. 작품은 모두 지워집니다.',
  'settings.dataReset.refusedTitle': '아직 초기화할 수 없습니다',
  'settings.dataReset.refusedIntro': '다음 작업을 먼저 중지한 다음 다시 시도하세요.',
  'settings.dataReset.failedTitle': '초기화를 시작하지 않았습니다',
  'settings.dataReset.blocked.unknown': '문제가 생겨 아무것도 지우지 않았습니다. 잠시 후 다시 시도하세요.',
  'settings.dataReset.blocked.ending': '앱이 종료되거나 업데이트되는 중입니다. 아무것도 지우지 않았습니다.',
  'settings.dataReset.blocked.folder':
    '데이터 폴더가 링크이거나 별도의 디스크여서 앱이 지울 수 없습니다. 아무것도 바뀌지 않았습니다.',
  'settings.dataReset.blocked.unsaved':
    '저장하지 못한 글이 있는 창이 있어 아무것도 지우지 않았습니다. 저장한 다음 다시 시도하세요.',
  'settings.dataReset.terminalTitle': '초기화하는 중',
  'settings.dataReset.terminalBody': '모든 작업을 멈추고 있습니다. 곧 앱이 다시 시작됩니다.',
  'settings.dataReset.notice.title': '이 기기의 앱 초기화',
  'settings.dataReset.notice.completed':
    '이 컴퓨터의 데이터를 지웠습니다. 로그인하면 클라우드에 있는 작품을 다시 가져올 수 있습니다.',
  'settings.dataReset.notice.revokeUnconfirmed':
    '클라우드 로그인이 아직 유효할 수 있습니다. 이 컴퓨터를 다른 사람에게 줄 때는 다른 컴퓨터에서 계정을 확인하세요.',
  'settings.dataReset.notice.trashPending':
    '이전 파일을 아직 삭제하고 있습니다. 시간이 조금 걸릴 수 있습니다.',
  'settings.dataReset.notice.failed':
    '아무것도 지우지 않았으며 작품은 모두 남아 있습니다. 책장이 비어 있으면 로그인하세요.',
  'device.busy.assistantRun': 'AI 어시스턴트가 작업 중입니다',
  'device.busy.waitingForAuthor': 'AI 어시스턴트가 답을 기다리고 있습니다',
  'device.busy.generationStream': '다른 버전을 쓰는 중입니다',
  'device.busy.consistencyReview': '회차를 검토하는 중입니다',
  'device.busy.voiceCapture': '음성 입력 중입니다',
  'device.busy.export': '작품을 내보내는 중입니다',
} satisfies Record<keyof typeof source, string>
