/*
 * Holds the fixed phrases of an exported book, one set for each project language. A phrase that
 * surrounds a title, a name or a number is a function, because languages differ in what goes
 * before and after it; the others are plain strings.
 */
import type { ProjectLanguage } from '../../../shared/novel/index.ts'

/** What a book says beside the words of its author, in its own language. */
interface BookWords {
  untitled: string
  /**
   * Takes the bare title and adds whatever marks the language puts around one.
   */
  titleLine: (title: string) => string
  byline: (author: string) => string
  contents: string
  /** Stands for a title that is missing. */
  chapter: (number: number) => string
  /** Ahead of a file that keeps the author's notes, so that nobody publishes them within the prose. */
  aboutNotes: string
  /**
   * Says in its own words that the note is no part of the prose, so a reader who skipped the
   * notice at the top still learns it.
   */
  authorNote: string
}

/**
 * For the languages that print a title without marks, which here is every one but Chinese.
 */
const asItIs = (title: string) => title

/**
 * Keyed by the language type, so a language added there does not compile until it has its phrases
 * here.
 */
export const BOOK_WORDS: Readonly<Record<ProjectLanguage, BookWords>> = {
  'zh-CN': {
    untitled: '未命名作品',
    titleLine: (title) => `《${title}》`,
    byline: (author) => `作者：${author}`,
    contents: '目录',
    chapter: (number) => `第 ${number} 章`,
    aboutNotes:
      '【导出说明】本文件包含「作者的话」归档内容。发布时请使用平台专用的「作者有话说 / 作家的话」入口填写，不要粘贴进正文。',
    authorNote: '作者的话（归档，请勿粘贴进正文）',
  },
  'en-US': {
    untitled: 'Untitled novel',
    titleLine: asItIs,
    byline: (author) => `by ${author}`,
    contents: 'Contents',
    chapter: (number) => `Chapter ${number}`,
    aboutNotes:
      'This file keeps the author’s notes as well. To publish one, use the platform’s own field for it, and leave it out of the prose.',
    authorNote: 'Author’s note (for your records, not part of the prose)',
  },
  'ja-JP': {
    untitled: '無題の作品',
    titleLine: asItIs,
    byline: (author) => `著者：${author}`,
    contents: '目次',
    // Unlike the Chinese form, this has no spaces around the number: 3 gives 第3章 here and 第 3 章
    // there.
    chapter: (number) => `第${number}章`,
    aboutNotes:
      'このファイルには、控えとして作者コメントも入っています。公開するときは投稿先の専用の欄に入力し、本文には貼り付けないでください。',
    authorNote: '作者コメント（控え。本文には貼り付けないでください）',
  },
  'ko-KR': {
    untitled: '제목 없는 작품',
    titleLine: asItIs,
    byline: (author) => `지은이: ${author}`,
    contents: '차례',
    // The counter follows the number and nothing precedes it, so 3 gives 3화.
    chapter: (number) => `${number}화`,
    aboutNotes:
      '이 파일에는 보관용 작가의 말도 들어 있습니다. 연재할 때는 플랫폼의 전용 칸에 입력하세요. 본문에는 붙여 넣지 마세요.',
    authorNote: '작가의 말(보관용, 본문에 붙여 넣지 마세요)',
  },
  'vi-VN': {
    untitled: 'Tác phẩm chưa đặt tên',
    titleLine: asItIs,
    byline: (author) => `Tác giả: ${author}`,
    contents: 'Mục lục',
    chapter: (number) => `Chương ${number}`,
    aboutNotes:
      'Tệp này có cả lời tác giả để lưu giữ. Khi đăng truyện, vui lòng nhập vào ô riêng của nền tảng, không dán vào nội dung chương.',
    authorNote: 'Lời tác giả (để lưu giữ, không dán vào nội dung chương)',
  },
  'th-TH': {
    untitled: 'นิยายไม่มีชื่อ',
    titleLine: asItIs,
    byline: (author) => `ผู้เขียน: ${author}`,
    contents: 'สารบัญ',
    chapter: (number) => `ตอนที่ ${number}`,
    aboutNotes:
      'ไฟล์นี้มีข้อความจากผู้เขียนเก็บไว้ด้วย เมื่อลงนิยาย โปรดกรอกในช่องของแพลตฟอร์มที่มีไว้สำหรับข้อความนี้ และอย่าวางลงในเนื้อหา',
    authorNote: 'ข้อความจากผู้เขียน (เก็บไว้ดู อย่าวางลงในเนื้อหา)',
  },
}
