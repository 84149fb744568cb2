/** The notes panel: the note, the key images and the measurements of the study being read. */

import type { KeyImage } from '../../base/records/notes.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { byId, el } from '../../kit/dom.ts';
import type { FindingAction } from '../../kit/hotkeys/actions.ts';
import { endTypingIn } from '../../kit/typingOn.ts';
import { app } from '../display/app.ts';
import { studyLine } from '../display/names.ts';
import { shownStudy } from '../display/openStudies.ts';
import { onDrawAll, redrawOthers, refreshUi } from '../display/redraw.ts';
import { createFindingList } from './findings/findingList.ts';
import { findingsOf, PLANES } from './findings/findings.ts';
import { jump } from './jump.ts';
import { toggleKeyImage } from './keyImages.ts';
import { sliceNumber } from './placeKeys.ts';
import { saveSoon } from './saving.ts';
import { canKeepNotes, keysOf, noteOf, notesFor } from './studyNotes.ts';

const NO_UID = 'В файлах нет UID исследования: заметки и отметки не сохраняются';

/**
 * Runs before createPanel looks up the elements by these ids.
 */
function build(): void {
  const button = (id: string, text: string, className = 'button') =>
    el('button', { type: 'button', id, className }, text);
  byId('notes').append(
    el(
      'header',
      {},
      el('h2', { id: 'notes-study', className: 'no-i18n' }),
      Object.assign(button('notes-close', '✕', 'button plain'), { title: 'Закрыть' }),
    ),
    el('textarea', {
      id: 'note-text',
      className: 'field',
      rows: 6,
      placeholder: 'Заметка к исследованию',
      ariaLabel: 'Заметка к исследованию',
    }),
    el('div', { className: 'notes-row' }, el('output', { id: 'note-state' }), button('note-copy', 'Скопировать текст')),
    el('div', { className: 'notes-row' }, el('h3', {}, 'Ключевые изображения'), button('key-add', '★ Этот снимок')),
    el('div', { id: 'key-list' }),
    el('h3', {}, 'Измерения'),
    el('div', { id: 'measure-list' }),
  );
}

function keyItem(key: KeyImage, place: number): HTMLElement {
  const { thumb, desc, count, orientation, slab } = key;
  // With index 2 of 9 in a 'mip' slab the caption has "3/9" and "MIP". A key whose image is
  // missing from its open series has index −1 and reads "—/9". Parts that come out false or
  // undefined are filtered from the caption.
  const rest = [
    `${sliceNumber(key)}/${count}`,
    PLANES[orientation] && T(PLANES[orientation]),
    slab.mode !== 'none' && slab.mode.toUpperCase(),
  ];
  const item = el(
    'div',
    { className: 'key-image' },
    el(
      'button',
      { type: 'button', className: 'key-show', title: 'Показать' },
      el('img', { src: thumb, alt: '' }),
      el('span', { className: 'no-i18n' }, [desc || T('серия'), ...rest].filter(Boolean).join(' · ')),
    ),
    el('button', { type: 'button', className: 'key-remove', title: 'Убрать из ключевых' }, '✕'),
  );
  // The click handler finds the key by this position in shownKeys, so both must come from the same
  // drawing of the list.
  item.dataset.place = String(place);
  return item;
}

/**
 * Builds the panel once and returns the functions that work on it. They share shownUid and
 * shownKeys, which tell what was drawn last, so a hidden panel can lag behind the open study until
 * it is shown again.
 */
export function createPanel() {
  build();
  const panel = byId('notes');
  const field = byId<HTMLTextAreaElement>('note-text');
  const state = byId('note-state');
  const keyList = byId('key-list');
  const findingList = createFindingList(byId('measure-list'), changed);
  let shownUid = '';
  let shownKeys: readonly KeyImage[] | null = null;

  // Focus that is already on something in the panel stays there, so the delayed second call
  // doesn't pull it back to the note.
  const takeFocus = () => panel.contains(document.activeElement) || field.focus();

  // The hidden flag is set before render, which does nothing for a hidden panel.
  function toggle(open = panel.hidden): void {
    panel.hidden = !open;
    render();
    refreshUi();
    redrawOthers(null);
    if (!open) return;
    // At once, or letters typed right after the key would pick tools; and again after a menu gave the focus back.
    takeFocus();
    setTimeout(takeFocus);
  }

  function render(): void {
    if (panel.hidden) return;
    const shown = shownStudy();
    const uid = shown?.uid ?? '';
    const kept = !!shown && canKeepNotes(uid);
    byId('notes-study').textContent = shown ? studyLine(shown) : T('Нет открытого исследования');
    // Another study is about to be shown. A name being typed is kept and the old state text goes
    // before shownUid moves on.
    if (uid !== shownUid) {
      endTypingIn(panel);
      findingList.keepName();
      state.textContent = shown && !kept ? NO_UID : '';
    }
    shownUid = uid;
    field.disabled = !kept;
    byId<HTMLButtonElement>('key-add').disabled = !kept;
    showNote(noteOf(uid));
    renderKeys(shown);
    renderMeasures();
  }

  /** What another window added stands before what is being typed here. */
  function showNote(text: string): void {
    if (field.value === text) return;
    // The caret is counted from the end, because added text stands before it. With "ab|c" one
    // character is left; when the text becomes "x", a blank line and "abc", six characters long,
    // the caret goes to 5, again between b and c. A selection shrinks to its end.
    const left = field.value.length - field.selectionEnd;
    field.value = text;
    if (document.activeElement === field) field.setSelectionRange(text.length - left, text.length - left);
  }

  // Lists are compared by identity, so a change to the keys must put a new array in place; one
  // changed in place would not be drawn again. An empty list leaves the hint as a child, which
  // counts as drawn. Without a study the list is cleared and has no hint.
  function renderKeys(shown: StudyRecord | undefined): void {
    const keys = shown ? keysOf(shown.uid) : null;
    if (keys && keys === shownKeys && keyList.hasChildNodes()) return;
    shownKeys = keys;
    keyList.replaceChildren(...(keys ?? []).map(keyItem));
    if (keys && !keys.length)
      keyList.append(el('p', { className: 'notes-hint' }, 'Нажмите K или «★ Этот снимок», чтобы отметить важный срез'));
  }

  // Asks for the shown study itself, as it also runs apart from render: after edits, shortcuts and
  // changes of the selection.
  function renderMeasures(): void {
    const shown = shownStudy();
    if (panel.hidden) return;
    const hint = !shown
      ? ''
      : canKeepNotes(shown.uid)
        ? 'Измерения сохраняются сами и вернутся при следующем открытии'
        : NO_UID;
    findingList.render(shown ? findingsOf(shown) : [], hint);
  }

  // Leaves the note and the key images as drawn; only the measurements can look different after
  // this.
  function changed(): void {
    saveSoon();
    renderMeasures();
  }

  // When toggleKeyImage reports that nothing was toggled, there is nothing to draw or save.
  function toggleKey(viewport = app.active): void {
    if (!toggleKeyImage(viewport)) return;
    render();
    saveSoon();
  }

  // Naming opens the panel first. The list is brought up to date before the action runs on it.
  // Without a shown study the answer is false.
  function findingShortcut(action: FindingAction): boolean {
    if (action === 'nameFinding' && panel.hidden) toggle(true);
    const shown = shownStudy();
    renderMeasures();
    return !!shown && findingList.runOnSelected(action, findingsOf(shown), !panel.hidden);
  }

  // Drawing happens far more often than selecting, so the list is rendered and scrolled only when
  // the selection is another one than last time.
  let selected = app.selected;
  onDrawAll(() => {
    if (selected === app.selected) return;
    selected = app.selected;
    renderMeasures();
    panel.querySelector('.finding.selected')?.scrollIntoView({ block: 'nearest' });
  });
  // Text goes to the study that the panel was drawn for. The "…" stands until the save reports its
  // outcome through tell.
  field.addEventListener('input', () => {
    if (!shownUid || !canKeepNotes(shownUid)) return;
    notesFor(shownUid).note = field.value;
    state.textContent = '…';
    changed();
  });
  // Keys typed into the note must not reach listeners further up, where they could act as
  // shortcuts.
  field.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape') field.blur();
  });
  byId('note-copy').addEventListener('click', async () => {
    await api.net.copy(field.value);
    state.textContent = 'Скопировано';
  });
  // Wrapped so that the click event isn't taken for the viewport.
  byId('key-add').addEventListener('click', () => toggleKey());
  byId('notes-close').addEventListener('click', () => toggle(false));
  // One listener on the list serves items that are replaced at every drawing. A click outside an
  // item gives place −1, which finds no key.
  keyList.addEventListener('click', ({ target }) => {
    const item = (target as Element).closest<HTMLElement>('.key-image');
    const key = shownKeys?.[Number(item?.dataset.place ?? -1)];
    if (!key) return;
    if (!(target as Element).closest('.key-remove')) {
      // A curve is shown where it was drawn.
      const along = key.curve && app.viewports.find(({ stack }) => stack?.curve === key.curve);
      void jump(key, along || app.active);
      return;
    }
    const notes = notesFor(shownUid);
    // A new array, which renderKeys needs to notice the removal. The key is found by identity, not
    // by its id.
    notes.keys = notes.keys.filter((one) => one !== key);
    render();
    redrawOthers(null);
    saveSoon();
  });

  return {
    toggle,
    render,
    changed,
    toggleKey,
    findingShortcut,
    isOpen: () => !panel.hidden,
    keepName: findingList.keepName,
    tell(words: string) {
      state.textContent = words;
    },
  };
}
