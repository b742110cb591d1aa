/**
 * Chinese texts for importing a book and for referring to books and reports in a message. The
 * author is told that the book's text is not stored on this computer, which is why bookGone asks
 * for the file again.
 */
export const books = {
  'ai.assistant.books.import': '导入一本书',
  'ai.assistant.books.inMemory': '原文只给助手读，不会存到这台电脑上。下次打开程序，要再选一次文件。',
  'ai.assistant.books.author': '作者',
  'ai.assistant.books.tooLong': '「{name}」的文字太多，读不下。请分成几个文件。',
  'ai.assistant.books.known': '这本书以前导入过，接着用原来的书名和作者。',
  'ai.assistant.books.several': '一次只能拆一本书，请只选一个文件。',
  'ai.assistant.composer.refGroupBooks': '参考作品',
  'ai.assistant.composer.refTypeBook': '书籍',
  'ai.assistant.composer.refGroupReports': '研究报告',
  'ai.assistant.composer.refTypeReport': '研究报告',
  'ai.assistant.reference.bookHere': '原文还在，助手可以接着读。',
  'ai.assistant.reference.bookGone': '原文已经不在了。再选一次文件，助手就能接着读。',
}
