/*
 * Words the import of a manuscript, from choosing a file through checking the chapters found to
 * the final import, and the offer of a sample novel. The failure texts tell the writer what to do
 * next, such as choosing the file again or saving it in another format. Counts and names are put
 * in through placeholders in braces.
 */
import type { importNovel as source } from '../zh-CN/import-novel.ts'

/**
 * A placeholder with bars holds the singular and the plural for the number it names: 1 gives “1
 * chapter found”, 3 gives “3 chapters found”. The pattern example needs its double backslash: the
 * string then reads ^Day \d+, which fits a line like “Day 12”, while a single one would leave a
 * plain letter d. The limits of 10 million characters, 10 MB and 10,000 chapters are written out
 * here, so they must change together with the checks that they describe.
 */
export const importNovel = {
  'import.dialog.title': 'Import manuscript',
  'import.dialog.pickFile': 'Choose a TXT, Markdown or DOCX file',
  'import.dialog.changeFile': 'Change',
  'import.dialog.encoding':
    'Read as {encoding}. If letters look wrong in the chapters, save the file as UTF-8 first.',
  'import.dialog.lostCharacters':
    '{count} {count|character|characters} can’t be read. Each shows as “�” in the text.',
  'import.dialog.staysBehind': 'Italics, links and pictures stay behind: only the text is imported.',
  'import.dialog.titleLabel': 'Title',
  'import.dialog.titlePlaceholder': 'A working title will do',
  'import.dialog.languageHint': 'Decides how chapters are found.',
  'import.dialog.docxHint':
    'Paragraphs in the style “Heading 1” become chapter titles. Without any, lines like “Chapter 12” do.',
  'import.dialog.patternLabel': 'Your own heading pattern',
  'import.dialog.patternPlaceholder': '^Day \\d+',
  'import.dialog.patternHint': 'Only if yours aren’t like “Chapter 12”.',
  'import.dialog.detected': '{count} {count|chapter|chapters} found',
  'import.dialog.chapterTitle': 'Title of chapter {index}',
  'import.dialog.longChapter': 'Very long: typing will be slow',
  'import.dialog.mergePrevious': 'Join to previous',
  'import.dialog.leaveOut': 'Leave out',
  'import.dialog.untitledChapter': 'Chapter {index} needs a title.',
  'import.dialog.cancel': 'Cancel',
  'import.dialog.commit': 'Import',
  'import.dialog.readFailed': 'Unable to read this file. It may have been changed or moved. Choose it again.',
  'import.dialog.unknownFormat':
    'Only TXT, Markdown and DOCX files can be imported. Save the manuscript as one of them first.',
  'import.dialog.misnamed':
    'This file holds something else than its name says. Open it in the program it comes from, and save it as TXT or DOCX.',
  'import.dialog.tooLarge':
    'The manuscript is too large. The limit is 10 million characters, and 10 MB for a DOCX file. Divide it, or save it as TXT.',
  'import.dialog.damaged': 'The file is damaged, and its text can’t be read. Choose an intact copy.',
  'import.dialog.badPattern': 'This regular expression doesn’t work.',
  'import.dialog.empty': 'There is no text in this file.',
  'import.dialog.tooManyChapters':
    'More than 10,000 chapters were found. Check the heading pattern, or divide the manuscript.',
  'import.dialog.previewFailed': 'Unable to find the chapters. Please try again.',
  'import.dialog.error': 'Unable to import the manuscript. Please try again.',
  'product.sample.title': 'See a sample novel',
  'product.sample.description':
    'A short novel of three chapters comes onto your bookshelf. Rewrite it as you like, and delete it when you are done.',
  'product.sample.create': 'Create',
} satisfies Record<keyof typeof source, string>
