/**
 * How the host's own dialogs look. The letters are those of the page, since the system may have none for its
 * language. `alone` is the message box that fills a small window of its own, where there is no page.
 */
export const DIALOG_STYLE = `
  :host {
    --ink: light-dark(#1d1d1f, #ececee);
    --soft: light-dark(#62626a, #a3a3ab);
    --line: light-dark(#00000024, #ffffff29);
    --wash: light-dark(#0000000b, #ffffff12);
    --paper: light-dark(#ffffff, #242427);
    --warning: light-dark(#9a5b00, #f0b45b);
    --error: light-dark(#b3261e, #ff8f85);
    --focus: light-dark(#3b6fd4, #8ab0ff);
    font-size: 14px; line-height: 1.45;
  }
  :host([alone]) { font-family: system-ui, sans-serif; }
  * { box-sizing: border-box; }
  dialog {
    width: 440px; max-width: calc(100vw - 32px); max-height: calc(100vh - 32px); padding: 20px; outline: none;
    color: var(--ink); background: var(--paper); border: 1px solid var(--line); border-radius: 10px;
    box-shadow: 0 12px 48px #00000040;
  }
  dialog[open], form { display: flex; flex-direction: column; gap: 16px; }
  dialog::backdrop { background: #00000047; }
  dialog.wide { width: 560px; }
  :host([alone]) dialog {
    width: 100vw; max-width: none; max-height: none; margin: 0; border: 0; border-radius: 0;
    box-shadow: none;
  }
  :host([alone]) dialog::backdrop { background: var(--paper); }

  h1 { margin: 0; font-size: 15px; font-weight: 600; overflow-wrap: anywhere; }
  p { margin: 4px 0 0; color: var(--soft); white-space: pre-line; overflow-wrap: anywhere; }
  .title { margin: 0 0 2px; font-size: 12px; }
  .message { display: flex; gap: 14px; }
  .text { min-width: 0; }
  .sign {
    flex: none; width: 22px; height: 22px; border: 1.5px solid; border-radius: 50%; color: var(--soft);
    font-size: 13px; font-weight: 600; line-height: 19px; text-align: center;
  }
  .sign.warning { color: var(--warning); }
  .sign.error { color: var(--error); }

  .row { display: flex; gap: 8px; align-items: center; }
  .end { flex-wrap: wrap; justify-content: flex-end; margin-top: auto; }
  button, input { font: inherit; color: inherit; border: 1px solid var(--line); border-radius: 6px; }
  button { padding: 5px 14px; background: transparent; }
  button:hover { background: var(--wash); }
  button.main { color: var(--paper); background: var(--ink); border-color: var(--ink); }
  button.main:hover { opacity: 0.88; }
  input { flex: 1; min-width: 0; padding: 5px 9px; background: var(--wash); }
  :focus-visible { outline: 2px solid var(--focus); outline-offset: 2px; }

  .place { overflow: hidden; color: var(--soft); text-overflow: ellipsis; white-space: nowrap; direction: rtl; }
  .list {
    height: 240px; margin: 0; padding: 4px; overflow: auto; list-style: none; border: 1px solid var(--line);
    border-radius: 8px;
  }
  .list button { display: block; width: 100%; padding: 4px 10px; border: 0; text-align: start; }
  .list .file { color: var(--soft); }
  .list .folder::after { content: ' ›'; color: var(--soft); }
  .notice { margin: 0; color: var(--warning); }
`
