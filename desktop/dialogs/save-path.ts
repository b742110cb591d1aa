/*
 * Lets the author choose a path to save to, and writes nothing. chooseSavePath runs a loop in the
 * host: it lists the folder, has drawSaveDialog draw it in the page, and judges the act that comes
 * back with lookAt. Entering a folder or meeting trouble leads to another round with a changed
 * folder, name or notice; a usable path, a cancel or a closed window ends it. The page's part sees
 * no files, just the data of its round.
 */
import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import { type Language, nearestLanguage } from '../../shared/text/index.ts'
import type { SaveChoice } from '../host.ts'
import type { ChromiumWindow } from '../windows/index.ts'
import { documentsFolder, listFolder, lookAt, type Entry, type Place } from './folders.ts'
import { draw, endDialog, type Draw } from './frame.ts'

/**
 * The keys taken, nowhere and locked are also the names of the troubles, by which the notice finds
 * its text.
 */
interface Texts {
  title: string
  name: string
  up: string
  save: string
  replace: string
  cancel: string
  taken: string
  nowhere: string
  locked: string
}

const TEXTS: Record<Language, Texts> = {
  'zh-CN': {
    title: '另存为',
    name: '名称',
    up: '上一级文件夹',
    save: '保存',
    replace: '替换',
    cancel: '取消',
    taken: '已有同名文件。',
    nowhere: '该文件夹不存在。',
    locked: '没有写入权限。',
  },
  'en-US': {
    title: 'Save as',
    name: 'Name',
    up: 'Parent folder',
    save: 'Save',
    replace: 'Replace',
    cancel: 'Cancel',
    taken: 'A file with this name already exists.',
    nowhere: 'This folder does not exist.',
    locked: 'You can’t save in this folder.',
  },
  'ja-JP': {
    title: '名前を付けて保存',
    name: '名前',
    up: '上のフォルダー',
    save: '保存',
    replace: '置き換える',
    cancel: 'キャンセル',
    taken: '同じ名前のファイルがあります。',
    nowhere: 'このフォルダーはありません。',
    locked: 'このフォルダーには保存できません。',
  },
  'ko-KR': {
    title: '다른 이름으로 저장',
    name: '이름',
    up: '상위 폴더',
    save: '저장',
    replace: '바꾸기',
    cancel: '취소',
    taken: '같은 이름의 파일이 이미 있습니다.',
    nowhere: '이 폴더는 없습니다.',
    locked: '이 폴더에는 저장할 수 없습니다.',
  },
  'vi-VN': {
    title: 'Lưu thành',
    name: 'Tên',
    up: 'Thư mục cha',
    save: 'Lưu',
    replace: 'Thay thế',
    cancel: 'Hủy',
    taken: 'Đã có tệp cùng tên.',
    nowhere: 'Thư mục này không tồn tại.',
    locked: 'Không thể lưu vào thư mục này.',
  },
  'th-TH': {
    title: 'บันทึกเป็น',
    name: 'ชื่อ',
    up: 'โฟลเดอร์ระดับบน',
    save: 'บันทึก',
    replace: 'แทนที่',
    cancel: 'ยกเลิก',
    taken: 'มีไฟล์ชื่อนี้อยู่แล้ว',
    nowhere: 'ไม่มีโฟลเดอร์นี้',
    locked: 'บันทึกในโฟลเดอร์นี้ไม่ได้',
  },
}

/**
 * Travels to the page as JSON, so it can hold plain data but no functions.
 */
interface Shown {
  title: string
  texts: Texts
  folder: string
  above: string
  entries: Entry[]
  name: string
  trouble: Exclude<Place['is'], 'free' | 'folder'> | undefined
}

/** What the author did; nothing when it was the cancel button. */
type Act = { enters: string; name: string } | { saves: string; mayReplace: boolean } | null

/**
 * Shared by all windows for as long as the program runs; a cancelled dialog leaves it as it was.
 */
let lastFolder: string | undefined

/**
 * Asks where to save before there is anything to save. The browser's own dialogs want the content first, or
 * empty an existing file as soon as it is chosen; this one touches nothing.
 */
export async function chooseSavePath(
  window: ChromiumWindow,
  { suggestedName, extension, title }: SaveChoice,
  language: string,
): Promise<string | undefined> {
  // One id for all rounds, so that each redraws the same dialog instead of stacking a new one on
  // it.
  const id = randomUUID()
  const texts = TEXTS[nearestLanguage(language)]
  let folder = lastFolder ?? (await documentsFolder())
  let name = suggestedName
  let trouble: Shown['trouble']
  for (;;) {
    const entries = await listFolder(folder, extension)
    const shown = {
      title: title ?? texts.title,
      texts,
      folder,
      above: dirname(folder),
      entries,
      name,
      trouble,
    }
    const act = await draw(window, id, drawSaveDialog, shown)
    if (act && 'enters' in act) {
      ;({ enters: folder, name } = act)
      trouble = undefined
      continue
    }
    const place = act && (await lookAt(folder, act.saves, extension))
    // What was typed was the way to a folder and not a file's name, so the suggestion returns to
    // the field.
    if (place?.is === 'folder') {
      folder = place.path
      name = suggestedName
      trouble = undefined
      continue
    }
    // The leave to replace covers 'taken' alone: a file that is 'locked' or a folder that is
    // 'nowhere' brings the dialog back even then. A first Save on an existing name comes back as
    // 'taken', and the second, with mayReplace, passes.
    if (place && place.is !== 'free' && !(place.is === 'taken' && act.mayReplace)) {
      name = act.saves
      trouble = place.is
      continue
    }
    await endDialog(window, id)
    // The folder of the chosen path, which may differ from the one shown: '/media/stick/book'
    // leaves '/media/stick'.
    if (place) lastFolder = dirname(place.path)
    return place?.path
  }
}

/** In the page. */
const drawSaveDialog: Draw<Shown, Act> = (
  { title, texts, folder, above, entries, name, trouble },
  { dialog, element },
) =>
  new Promise((resolve) => {
    const field = element('input', { value: name, ariaLabel: texts.name, spellcheck: false })
    const notice = element('p', { className: 'notice', role: 'alert' }, trouble ? texts[trouble] : '')
    // The form's one submit button, since the others have the type 'button'; Enter in the field
    // therefore presses it.
    const save = element('button', { className: 'main' }, trouble === 'taken' ? texts.replace : texts.save)
    let mayReplace = trouble === 'taken'
    // The leave to replace belongs to the name it was shown for, so any change of the name takes
    // it back.
    const forget = () => {
      notice.textContent = ''
      save.textContent = texts.save
      mayReplace = false
    }
    field.oninput = forget
    save.onclick = (event) => {
      if (event.isTrusted && field.value.trim()) resolve({ saves: field.value.trim(), mayReplace })
    }
    const cancel = element('button', { type: 'button' }, texts.cancel)
    cancel.onclick = () => resolve(null)
    dialog.oncancel = (event) => {
      event.preventDefault()
      resolve(null)
    }

    const up = element('button', { type: 'button', ariaLabel: texts.up, title: texts.up }, '↑')
    // At the root, dirname gives the root again, and the dialog stays where it is.
    up.onclick = () => resolve({ enters: above, name: field.value })
    const list = element('ul', { className: 'list' })
    // The page has no path module, so the separator is read off the folder itself.
    const separator = folder.includes('\\') ? '\\' : '/'
    for (const entry of entries) {
      const button = element(
        'button',
        { type: 'button', className: entry.isFolder ? 'folder' : 'file' },
        entry.name,
      )
      button.onclick = () => {
        // A separator at the end is replaced, not doubled: '/' and 'home' give '/home',
        // '/home/ann' and 'Drafts' give '/home/ann/Drafts'.
        if (entry.isFolder)
          resolve({ enters: folder.replace(/[\\/]?$/, separator) + entry.name, name: field.value })
        else {
          // Setting the value from code fires no input event, hence the call of forget.
          field.value = entry.name
          forget()
        }
      }
      list.append(element('li', {}, button))
    }

    const form = element('form', { method: 'dialog' })
    // A form with the method 'dialog' would close the dialog on submit, before the host has judged
    // the name.
    form.onsubmit = (event) => event.preventDefault()
    form.append(
      element('h1', {}, title),
      element('div', { className: 'row' }, field),
      element(
        'div',
        { className: 'row' },
        up,
        element('span', { className: 'place', title: folder }, element('bdi', { dir: 'ltr' }, folder)),
      ),
      list,
      notice,
      element('div', { className: 'row end' }, cancel, save),
    )
    dialog.className = 'wide'
    dialog.ariaLabel = title
    dialog.append(form)
    field.focus()
    // Selects the name without its extension, so that typing keeps it: the first 14 characters of
    // 'The Lighthouse.docx'.
    field.setSelectionRange(0, name.includes('.') ? name.lastIndexOf('.') : name.length)
  })
