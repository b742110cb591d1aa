// What stands in the record in place of texts that may not be stored. Pages say it in their own language.

/** In place of a paragraph of the assistant's that repeats the book. */
export const WITHHELD_NOTICE = '已省略无法确认不含原文的分析片段。请查看拆书报告，或重新附加材料继续分析。'

/** While a book is read, longer words of the author's may be pasted from it, and are stored nowhere. */
export const MAX_OWN_WORDS = 1000

/** In place of what an author's words repeat of a book, or of all of them where nobody could tell. */
export const RECEIVED_NOTICE = '研究补充内容已接收，仅在当前运行中使用。'
