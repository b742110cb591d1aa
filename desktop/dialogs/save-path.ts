import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import type { ChromiumWindow } from '../windows/index.ts'
import type { SaveChoice } from '../host.ts'
import { documentsFolder, listFolder, lookAt, type Entry, type Place } from './folders.ts'
import { draw, endDialog, type Draw } from './frame.ts'

const ENGLISH = {
  title: 'Save as',
  name: 'Name',
  up: 'Enclosing folder',
  save: 'Save',
  replace: 'Replace',
  cancel: 'Cancel',
  taken: 'A file with this name exists already.',
  nowhere: 'This folder does not exist.',
  locked: 'You may not write here.',
}
const CHINESE: typeof ENGLISH = {
  title: '另存为',
  name: '名称',
  up: '上一级文件夹',
  save: '保存',
  replace: '替换',
  cancel: '取消',
  taken: '已有同名文件。',
  nowhere: '该文件夹不存在。',
  locked: '没有写入权限。',
}

interface Shown {
  title: string
  texts: typeof ENGLISH
  folder: string
  above: string
  entries: Entry[]
  name: string
  trouble: Exclude<Place['is'], 'free' | 'folder'> | undefined
}

/** What the author did; nothing when it was the cancel button. */
type Act = { enters: string; name: string } | { saves: string; mayReplace: boolean } | null

let lastFolder: string | undefined

/**
 * Asks where to save before there is anything to save. The browser's own dialogs want the content first, or
 * empty an existing file as soon as it is chosen; this one touches nothing.
 */
export async function chooseSavePath(
  window: ChromiumWindow,
  { suggestedName, extension, title }: SaveChoice,
  locale: string,
): Promise<string | undefined> {
  const id = randomUUID()
  const texts = locale.startsWith('en') ? ENGLISH : CHINESE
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
    if (place?.is === 'folder') {
      folder = place.path
      name = suggestedName
      trouble = undefined
      continue
    }
    if (place && place.is !== 'free' && !(place.is === 'taken' && act.mayReplace)) {
      name = act.saves
      trouble = place.is
      continue
    }
    await endDialog(window, id)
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
    const save = element('button', { className: 'main' }, trouble === 'taken' ? texts.replace : texts.save)
    let mayReplace = trouble === 'taken'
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
    up.onclick = () => resolve({ enters: above, name: field.value })
    const list = element('ul', { className: 'list' })
    const separator = folder.includes('\\') ? '\\' : '/'
    for (const entry of entries) {
      const button = element(
        'button',
        { type: 'button', className: entry.isFolder ? 'folder' : 'file' },
        entry.name,
      )
      button.onclick = () => {
        if (entry.isFolder)
          resolve({ enters: folder.replace(/[\\/]?$/, separator) + entry.name, name: field.value })
        else {
          field.value = entry.name
          forget()
        }
      }
      list.append(element('li', {}, button))
    }

    const form = element('form', { method: 'dialog' })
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
    field.setSelectionRange(0, name.includes('.') ? name.lastIndexOf('.') : name.length)
  })
