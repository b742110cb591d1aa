/*
 * Checks that a page's HTML becomes lines of text when the transfer brings no plain text.
 */
import { expect, test } from 'vitest'
import { readTransferredText } from './transferred-text.ts'

test('a page that is handed over without its words is read line by line', () => {
  const page = `<html><head><style>p { color: red }</style></head><body><!--StartFragment-->
    <h1>The <b>Lamp</b></h1>
    <p>She waited
       by the window.<br>Then it
       went <i>out</i>.</p><div><p>&nbsp;</p><p>夜色</p></div></body></html>`
  const transfer = { getData: (type: string) => (type === 'text/html' ? page : '') } as DataTransfer
  // The paragraph with nothing but a no-break space survives the reader, which strips plain spaces
  // only; trim counts it as blank here.
  expect(
    readTransferredText(transfer)
      .split('\n')
      .filter((line) => line.trim() !== ''),
  ).toEqual(['The Lamp', 'She waited by the window.', 'Then it went out.', '夜色'])
})
