/*
 * Korean wording for the manuscript import dialog and the sample work offer. It follows the user's
 * path from picking a file, through encoding and heading detection, to checking the chapters
 * found, and gives each kind of failure its own advice. The type import ties the keys to the zh-CN
 * table and is erased when compiled.
 */
import type { importNovel as source } from '../zh-CN/import-novel.ts'

/**
 * The doubled backslash in the pattern example is needed: the string holds ^\d+일째, which matches
 * 12일째, while a single backslash before d would be dropped and leave ^d+일째. The encoding text
 * writes (으)로 because the particle depends on how the inserted name ends. The limits of 10 million
 * characters, 10 MB and 10,000 chapters are plain words here.
 */
export const importNovel = {
  'import.dialog.title': '원고 가져오기',
  'import.dialog.pickFile': 'TXT, Markdown, DOCX 파일 선택',
  'import.dialog.changeFile': '변경',
  'import.dialog.encoding':
    '{encoding}(으)로 읽었습니다. 회차의 글자가 깨져 보이면 파일을 먼저 UTF-8로 저장하세요.',
  'import.dialog.lostCharacters': '읽을 수 없는 글자가 {count}개 있으며, 본문에 “�”로 표시됩니다.',
  'import.dialog.staysBehind': '기울임꼴, 링크, 그림은 가져오지 않습니다.',
  'import.dialog.titleLabel': '제목',
  'import.dialog.titlePlaceholder': '임시 제목도 괜찮습니다',
  'import.dialog.languageHint': '회차를 찾는 방식이 정해집니다.',
  'import.dialog.docxHint':
    '‘제목 1’ 스타일의 단락이 회차 제목이 됩니다. 없으면 ‘제12화’ 같은 줄이 제목이 됩니다.',
  'import.dialog.patternLabel': '제목 형식 (정규식)',
  'import.dialog.patternPlaceholder': '^\\d+일째',
  'import.dialog.patternHint': '‘제12화’ 같은 제목이면 비워 두세요.',
  'import.dialog.detected': '찾은 회차: {count}화',
  'import.dialog.chapterTitle': '{index}화 제목',
  'import.dialog.longChapter': '너무 길어 입력이 느려집니다',
  'import.dialog.mergePrevious': '앞 회차에 합치기',
  'import.dialog.leaveOut': '제외',
  'import.dialog.untitledChapter': '{index}화의 제목을 입력하세요.',
  'import.dialog.cancel': '취소',
  'import.dialog.commit': '가져오기',
  'import.dialog.readFailed': '이 파일을 읽을 수 없습니다. 변경되었거나 옮겨졌을 수 있으니 다시 선택하세요.',
  'import.dialog.unknownFormat':
    'TXT, Markdown, DOCX 파일만 가져올 수 있습니다. 원고를 먼저 그중 하나로 저장하세요.',
  'import.dialog.misnamed':
    '파일 내용이 확장자와 다릅니다. 만든 프로그램에서 열어 TXT나 DOCX로 다시 저장하세요.',
  'import.dialog.tooLarge':
    '원고가 너무 큽니다. 최대 1000만 자, DOCX 파일은 10MB입니다. 나누거나 TXT로 저장하세요.',
  'import.dialog.damaged': '파일이 손상되어 글을 읽을 수 없습니다. 온전한 파일을 선택하세요.',
  'import.dialog.badPattern': '이 정규식은 사용할 수 없습니다.',
  'import.dialog.empty': '이 파일에는 글이 없습니다.',
  'import.dialog.tooManyChapters': '1만 개가 넘는 회차를 찾았습니다. 제목 형식을 확인하거나 원고를 나누세요.',
  'import.dialog.previewFailed': '회차를 나눌 수 없습니다. 잠시 후 다시 시도하세요.',
  'import.dialog.error': '원고를 가져올 수 없습니다. 잠시 후 다시 시도하세요.',
  'product.sample.title': '예시 작품 보기',
  'product.sample.description':
    '3화짜리 짧은 작품이 책장에 놓입니다. 마음대로 고쳐 쓰고, 필요 없으면 삭제하세요.',
  'product.sample.create': '생성',
} satisfies Record<keyof typeof source, string>
