/*
 * Supplies the Korean wording for the application's dialogs about failed starts, damaged data,
 * unsaved text, quitting, updates, resets and deletions, and for exported novels, story records
 * and skill names. It is one nested object of plain strings and string arrays, with no logic and
 * no state. The outer key picks an occasion, and below it lie the parts of a message, such as
 * title, message, detail and buttons, or one entry for each cause. Words in braces stay in the
 * strings as they are until a reader of the object replaces them, so this wording is a pattern and
 * not always finished text.
 */
import type { Texts } from './index.ts'

/**
 * Translate the values and leave the keys, because the annotation checks the literal against
 * Texts. The strings use ordinary quotes, so {count} or {title} is literal text, and a misspelt
 * placeholder would pass the type check. With number 12, '{number}화' is meant to read 12화; with
 * chapter 3 and count 2, records reads 3화(2개). Buttons carry no names, only positions: unsaved
 * starts with writing on, quit runs quit, wait, cancel, and each deletion starts with deleting.
 * Reordering the words would put a label on another choice. The blanks that end colon, comma and
 * pointOfView are part of the text.
 */
const texts: Texts = {
  startFailure: {
    title: 'Larkspindle을 열 수 없습니다',
    full: {
      message: '디스크가 가득 차서 이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '디스크 공간을 비운 다음 앱을 다시 시작하세요.',
    },
    'read-only': {
      message: '데이터 폴더에 쓸 수 없어 이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '디스크와 폴더에 쓸 수 있는지 확인한 다음 앱을 다시 시작하세요.',
    },
    damaged: {
      message: '이 컴퓨터의 데이터가 손상되어 열 수 없습니다. 앱은 이 파일들을 바꾸지 않았습니다.',
      detail: '먼저 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    closed: {
      message: '이 컴퓨터의 데이터를 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 시작하세요. 문제가 계속되면 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    package: {
      message: 'Windows 패키지에 문제가 있어 앱을 열 수 없습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 설치하세요.',
    },
    other: {
      message: '시작하는 중에 문제가 생겼습니다. 작품은 바뀌지 않았습니다.',
      detail: '앱을 다시 시작하세요. 문제가 계속되면 데이터 폴더를 백업한 다음 문의해 주세요.',
    },
    leave:
      '로그아웃하고 다른 계정으로 글을 쓸 수도 있습니다. 이 계정의 데이터는 이 컴퓨터에 그대로 남습니다.',
    quit: '종료',
    signOut: '로그아웃',
  },
  dataLoss: {
    novels: {
      message: '이 계정의 작품을 읽을 수 없어 책장이 비어 있습니다.',
      detail:
        '데이터 파일이 손상되었습니다. 삭제된 파일은 없으며 복구할 수도 있습니다. 글을 계속 쓰기 전에 문의해 주세요.',
    },
    'last-words': {
      message: '마지막에 쓴 글의 일부를 읽을 수 없습니다.',
      detail:
        '데이터 파일의 한 부분이 손상되었습니다. 최근에 쓴 회차를 확인하세요. 삭제된 파일은 없으며 복구할 수도 있으니 문의해 주세요.',
    },
    damage: {
      message: '이 컴퓨터의 데이터가 일부 손상되었습니다.',
      detail: '글은 계속 쓸 수 있지만, 되도록 빨리 작품을 내보낸 다음 문의해 주세요.',
    },
    deleted: {
      message: '프로그램이 실행되는 동안 작품이 담긴 파일이 삭제되었습니다.',
      detail:
        '파일을 다시 만들었고 내용은 모두 그대로입니다. 정리나 동기화 프로그램이 삭제했을 수 있습니다. 원인을 확인하고 작품을 백업해 주세요.',
    },
    unsaved: {
      message: '프로그램이 실행되는 동안 작품이 담긴 파일이 삭제되었습니다.',
      detail:
        '파일을 다시 만들지 못해 작품이 실행 중인 프로그램에만 있습니다. 종료하기 전에 모든 작품을 내보내 주세요.',
    },
    kept: '원래 파일을 보관한 위치:',
    understood: '확인',
    show: '폴더 열기',
  },
  unsaved: {
    title: '아직 저장되지 않은 글이 있습니다',
    message: '편집기에서 마지막으로 바꾼 내용을 저장하지 못했습니다.',
    detail: '글을 계속 쓰면 다시 저장해 봅니다. 지금 닫으면 바꾼 내용을 잃을 수 있습니다.',
    buttons: ['계속 쓰기', '그래도 닫기'],
  },
  quit: {
    title: '에이전트가 아직 실행 중입니다',
    message: '대화 {count}개에서 에이전트가 실행 중이거나 입력을 기다리고 있습니다.',
    detail:
      '지금 종료하면 실행이 중단됩니다. 생성된 내용은 남지만, 끝나지 않은 도구 호출과 승인은 중단됨으로 표시됩니다.',
    buttons: ['그래도 종료', '에이전트 완료 대기', '취소'],
  },
  accountSwitch: {
    title: '계정 전환을 마치지 못했습니다',
    message: '지금 작업 화면은 잠겨 있습니다. 이 컴퓨터의 데이터는 그대로 있습니다. 앱을 다시 시작하세요.',
    buttons: ['확인'],
  },
  updateFailure: {
    title: '업데이트를 설치하지 않았습니다',
    SHUTDOWN_FAILED: '작업을 제때 멈추지 못해 업데이트를 설치하지 않았습니다.',
    INSTALL_FAILED: '설치 프로그램을 시작할 수 없어 업데이트를 설치하지 않았습니다.',
    detail: '앱을 다시 시작합니다. 작품과 설정은 그대로 있으며, 나중에 다시 설치할 수 있습니다.',
    restart: '다시 시작',
  },
  resetFailure: {
    title: '초기화하지 않았습니다',
    detail:
      '이 기기의 데이터는 지워지지 않았고 클라우드 로그인도 그대로입니다. 앱이 다시 시작되며, 작품과 설정은 모두 남아 있습니다.',
    QUIESCE_TIMED_OUT: '백그라운드 작업이 제시간에 멈추지 않아 아무것도 지우지 않았습니다.',
    QUIESCE_FAILED: '백그라운드 작업을 멈추지 못해 아무것도 지우지 않았습니다.',
    RESET_JOURNAL_WRITE_FAILED: '초기화 기록을 쓸 수 없어 아무것도 지우지 않았습니다.',
    restart: '다시 시작',
  },
  resetUnclear: {
    title: '안전하게 시작할 수 없습니다',
    detail:
      '지난번 ‘이 기기의 앱 초기화’가 어디까지 진행되었는지 확인할 수 없어, 잘못 삭제하지 않도록 데이터를 열지 않았습니다. 데이터는 바뀌지 않았습니다. 앱을 다시 시작하세요. 이 메시지가 계속 나타나면 문의해 주세요.',
    quit: '종료',
  },
  deletion: {
    purge_project: {
      message: '《{title}》 작품을 영구 삭제할까요?',
      detail:
        '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다. 전에 삭제한 회차의 복구본은 기한까지 남습니다.',
      buttons: ['영구 삭제', '취소'],
    },
    empty_recycle_bin: {
      message: '휴지통에 있는 작품을 모두 영구 삭제할까요?',
      detail:
        '회차, 개요, 세계관도 함께 삭제되며 되돌릴 수 없습니다. 전에 삭제한 회차의 복구본은 기한까지 남습니다.',
      buttons: ['모두 삭제', '취소'],
    },
    reset_all_data: {
      message: '이 컴퓨터의 데이터를 모두 지울까요?',
      detail:
        '모든 계정의 작품과 설정이 지워지며, 한 번도 동기화하지 않은 것은 되돌릴 수 없습니다. 그런 다음 앱이 다시 시작됩니다.',
      buttons: ['모두 지우기', '취소'],
    },
    everywhere:
      '클라우드 동기화가 켜져 있어 다른 컴퓨터에서도 삭제됩니다. 그곳에서 새로 쓴 내용이 있는 작품은 휴지통으로 돌아옵니다.',
    onlyHere:
      '클라우드 동기화가 꺼져 있어 이 컴퓨터에서만 삭제됩니다. 다시 켜면 클라우드에 남아 있는 작품이 돌아옵니다.',
  },
  signedIn: 'Larkspindle로 돌아가세요. 이 페이지는 닫아도 됩니다.',
  exportTitle: '작품 내보내기',
  novel: {
    untitled: '제목 없는 작품',
    titleLine: '{title}',
    byline: '지은이: {author}',
    contents: '차례',
    chapter: '{number}화',
    firstVolume: '1권',
    preamble: '서문',
    pointOfView: '시점: ',
    aboutNotes:
      '이 파일에는 보관용 작가의 말도 들어 있습니다. 연재할 때는 플랫폼의 전용 칸에 입력하세요. 본문에는 붙여 넣지 마세요.',
    authorNote: '작가의 말(보관용, 본문에 붙여 넣지 마세요)',
  },
  settlement: {
    colon: ': ',
    comma: ', ',
    event: '사건',
    knew: '(현장에서 앎)',
    noLonger: '더는 아님',
    believes: '믿음',
    suspects: '짐작함',
    rejects: '거짓이라 여김',
    unknown: '더는 모름',
    learns: '알게 됨',
    forgets: '더는 모름',
    resolve: '마무리됨',
    reopen: '다시 시작됨',
    promise: '약속',
    due: '({chapter}화까지)',
    pays: '회수',
    appearing: '등장',
    nobody: '없음',
    warnings: {
      dependents:
        '철회한 사건 ‘{name}’에 대한 기록이 다른 회차에 남아 있습니다: {chapters}. 그 회차의 이야기 기록을 업데이트하면 정리됩니다.',
      records: '{chapter}화({count}개)',
      reused: '새 기록 ‘{requested}’: 작품에 이미 있는 ‘{known}’ 기록과 같은 내용입니다.',
      reopened: '다시 미회수가 된 약속: ‘{promise}’',
      dangling: '이 회차의 기록 {count}개가 이미 없는 것을 언급합니다.',
      missing: '등장하는 것 중 {count}개는 이제 작품에 없습니다.',
    },
  },
  skills: {
    'create-novel': '새 작품 만들기',
    'create-novel-from-template': '템플릿으로 작품 만들기',
    'create-skill': '스킬 만들기',
    deconstruct: '작품 분석',
    'extract-template': '창작 템플릿 뽑기',
    'chapter-plan': '회차 계획',
    'chapter-sync': '이야기 기록 업데이트',
    'implement-chapter-plan': '본문 쓰기',
    'prose-craft': '문장 기법',
    'revision-critic': '읽고 고치기',
    'story-architect': '이야기 구조',
    'style-voice-keeper': '기존 문체 유지',
    'style-hardboiled-crisp': '하드보일드',
    'style-plain-realism': '담백한 사실주의',
    'style-cinematic-montage': '영화적 몽타주',
    'style-classical-refined': '고전적이고 단아하게',
    'style-lyrical-flowing': '서정적',
    'style-web-novel-fast': '빠른 웹소설',
  },
}

/**
 * The object gets a name first because a default export of a bare literal has no place for a type
 * annotation. With the annotation on the constant, a mistake in the structure is reported at the
 * entry in this object that causes it, and not somewhere else where the texts are used.
 */
export default texts
