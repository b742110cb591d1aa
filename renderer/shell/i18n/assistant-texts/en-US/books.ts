/*
 * Supplies the English texts for importing a book and for pointing to books and reports in a
 * message. The keys fall under three prefixes, books, composer and reference, yet share one table,
 * and the zh-CN table decides which of them must exist.
 */
import type { books as source } from '../zh-CN/books.ts'

/**
 * The inMemory text makes a promise about storage, and bookGone tells the reader to choose the
 * file again for the same reason; both must change if the text is ever kept. A length of 1 reads
 * “1 character”, a length of 20 “20 characters”.
 */
export const books = {
  'ai.assistant.books.import': 'Import a book',
  'ai.assistant.books.inMemory':
    'Only the assistant reads the text; it isn’t saved on this computer. Next time you open the program, choose the file again.',
  'ai.assistant.books.author': 'Author',
  'ai.assistant.books.tooLong': '“{name}” has more text than can be read here. Split it into several files.',
  'ai.assistant.books.known': 'You have imported this book before. It keeps its title and author.',
  'ai.assistant.books.notInNovel': 'Books can’t be taken apart in a novel’s conversation.',
  'ai.assistant.books.takeApartThere': 'Go on in a new conversation',
  'ai.assistant.books.length': '{count} {count|character|characters}',
  'ai.assistant.books.several': 'One book at a time: choose a single file.',
  'ai.assistant.composer.refGroupBooks': 'Reference works',
  'ai.assistant.composer.refTypeBook': 'Book',
  'ai.assistant.composer.refGroupReports': 'Research reports',
  'ai.assistant.composer.refTypeReport': 'Report',
  'ai.assistant.reference.bookHere': 'The text is here, and the assistant can read on.',
  'ai.assistant.reference.bookGone':
    'The text is gone. Choose the file again, and the assistant can read on.',
} satisfies Record<keyof typeof source, string>
