/** The doctor's own passages, each called by a short phrase. */
import * as v from 'valibot';
import type { Autotext } from '../../base/records/report.ts';
import { el } from '../../kit/dom.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { setTyping } from '../../kit/unsavedWork.ts';
import { asOneStep } from '../document/changes.ts';
import { action, answers, openBox } from '../elements/dialogs.ts';
import { button, tell, ui } from '../elements/elements.ts';
import { asSentence } from '../language/forms.ts';
import { isAssembling } from '../review/draftState.ts';
import { addPhrase } from './freeDictation.ts';
import { insertText, logText } from './insertText.ts';
import { soundOnes } from './savedDraft.ts';
import { isFree, SETTINGS, shownReport } from './state.ts';

/**
 * Blank phrases and blank texts both fail this check.
 */
const FILLED = v.pipe(v.string(), v.nonEmpty());
const LIST = v.pipe(v.string(), v.parseJson(), soundOnes(v.object({ p: FILLED, x: FILLED })));

/**
 * Storage is read anew on each call, so a list held by a caller can grow stale. A value that fails
 * the schema gives an empty list instead of an error.
 */
export function autotexts(): Autotext[] {
  const stored = v.safeParse(LIST, loadPref(SETTINGS.autotexts, '[]'));
  return stored.success ? stored.output : [];
}

/**
 * The stored list is replaced as a whole, so `list` must hold every passage that is to stay. The
 * select is rebuilt at once to match it.
 */
export function storeAutotexts(list: Autotext[]): void {
  savePref(SETTINGS.autotexts, JSON.stringify(list));
  renderAuto();
}

/** Into the active section; in free dictation the passage is said like any other words. */
export function insertAutotext({ p, x }: Autotext, said = p): void {
  const report = shownReport();
  if (report && isFree()) {
    // What is said next is no part of it.
    if (!isAssembling()) addPhrase(asSentence(x));
    return;
  }
  // `insertText` runs first, as an argument, and its result goes to `logText`.
  asOneStep(() => logText(said, insertText(x), `Автотекст «${p}»`));
}

export function renderAuto(): void {
  const list = autotexts();
  ui.autotext.hidden = !list.length;
  ui.autotext.replaceChildren(
    el('option', {}, 'Автотекст…'),
    ...list.map(({ p }) => el('option', { className: 'no-i18n' }, p)),
  );
  // Assigned rather than added, so each rendering replaces the handler of the last one, along with
  // the `list` it refers to.
  ui.autotext.onchange = () => {
    // Option 0 is the heading: index 1 gives `list[0]`, and the heading itself gives `list[-1]`,
    // which is undefined.
    const chosen = list[ui.autotext.selectedIndex - 1];
    // Back to the heading, or choosing the same passage twice running would fire no change event.
    ui.autotext.selectedIndex = 0;
    if (chosen) insertAutotext(chosen);
  };
}

function editorRow({ p, x }: Autotext = { p: '', x: '' }): HTMLElement {
  const remove = button('✕', 'Удалить этот автотекст', 'plain cross');
  const row = el(
    'div',
    { className: 'rep-auto-row' },
    el('input', { type: 'text', className: 'field', value: p, placeholder: 'Короткая фраза: норма шейный' }),
    remove,
    el('textarea', { className: 'field', rows: 3, value: x, placeholder: 'Текст, который встанет в описание' }),
  );
  remove.onclick = () => row.remove();
  return row;
}

export function editAuto(): void {
  /** Those that the rows stand for. */
  let known = autotexts();
  const rows = el('div', { className: 'rep-scroll' }, ...(known.length ? known.map(editorRow) : [editorRow()]));
  const add = () => rows.appendChild(editorRow()).querySelector('input')?.focus();
  // The rows on the page hold the edited state, and their order becomes the order of the list.
  const written = () =>
    [...rows.children].map((row) => {
      const [phrase, text] = [row.querySelector('input')!, row.querySelector('textarea')!];
      return { p: phrase.value.trim(), x: text.value.trim(), phrase, text };
    });
  // With A and B known and the row of B removed, B isn't written back, while a stored C that no
  // row ever stood for is appended.
  const keep = () => {
    const list = written().flatMap(({ p, x }) => (p && x ? [{ p, x }] : []));
    // Another window may have added some.
    const added = autotexts().filter(({ p }) => ![...known, ...list].some((one) => one.p === p));
    // Without this, a passage typed here, kept and then removed would look like one from another
    // window and come back.
    known = list;
    storeAutotexts([...list, ...added]);
    return list.length + added.length;
  };
  const save = () => {
    // A text without its phrase would be dropped.
    const half = written().find(({ p, x }) => !p !== !x);
    // Rows with both fields empty pass, and `keep` leaves them out.
    if (half) {
      (half.p ? half.text : half.phrase).focus();
      return;
    }
    const count = keep();
    box.close();
    tell(`Автотекстов сохранено: ${count}`);
  };
  // Input events bubble, so this covers rows added later too.
  rows.addEventListener('input', () => setTyping(keep, true));
  const box = openBox({
    title: 'Автотексты',
    className: 'rep-autotexts',
    onClose: () => setTyping(keep, false),
    content: [
      el(
        'p',
        { className: 'quiet' },
        'Скажите «вставь» и фразу, или выберите её в списке рядом с «Диктовать»: в раздел встанет ваш текст.',
      ),
      rows,
      answers(
        action('+ Автотекст', add, 'rep-first'),
        action('Отмена', () => box.close()),
        action('Сохранить', save, 'primary'),
      ),
    ],
  });
  rows.querySelector('input')?.focus();
}
