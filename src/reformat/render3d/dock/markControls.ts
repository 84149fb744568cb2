/** The row under the docked view in which marks are added, picked, renamed and deleted. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../../viewer/display/app.ts';
import { button, follow, setText, shownWhile } from '../panel/controls.ts';
import { docksAxialCt } from './dockHead.ts';
import { LONGEST_NAME, type Mpr3dMark } from './markStore.ts';
import { armMpr3dNode, clearMpr3dNode, jumpMpr3dNode, renameMpr3dNode } from './marks.ts';

const isPlacing = () => !!app.mpr3d?.placingNode;

function addButton(): HTMLElement {
  const add = button('', armMpr3dNode, { action: 'addMark', on: isPlacing });
  // The same button arms and cancels, since armMpr3dNode toggles; its text and its spoken label
  // must therefore change together.
  follow(() => {
    setText(add, T(isPlacing() ? 'Отмена' : 'Метка'));
    add.ariaLabel = T(isPlacing() ? 'Отменить установку' : 'Поставить метку');
  });
  return add;
}

function manager(): HTMLElement {
  const heading = el('summary');
  const list = el('select', { className: 'field no-i18n', ariaLabel: T('Сохранённые метки') });
  list.onchange = () => jumpMpr3dNode(list.value);
  const name = el('input', {
    className: 'field',
    ariaLabel: T('Название метки'),
    maxLength: LONGEST_NAME,
    required: true,
  });
  const form = el(
    'form',
    {},
    el('label', { className: 'v3d-label' }, T('Название'), name),
    el('button', { className: 'button' }, T('Сохранить')),
  );
  // Without preventDefault the browser would submit the form and load the page anew. The required
  // field stops an empty name, and renameMpr3dNode ignores one of spaces only.
  form.onsubmit = (event) => {
    event.preventDefault();
    renameMpr3dNode(name.value);
  };
  const remove = button('Удалить метку', clearMpr3dNode, { action: 'deleteMark' });
  const details = el('details', {}, heading, el('div', { className: 'v3d-mark-list' }, list, form, remove));

  // What the last refresh showed, compared by identity. Each change reads the marks from storage
  // as new objects, so a saved change refills both the list and the name, while a mere refresh
  // leaves them alone.
  let listed: Mpr3dMark[] | undefined;
  let named: Mpr3dMark | undefined;
  follow(() => {
    const marks = app.mpr3d?.nodes;
    const selected = marks?.find(({ id }) => id === app.mpr3d?.selectedNode);
    details.hidden = !marks?.length;
    // Closed while a mark is being placed, and when the last mark has gone, so that it doesn't
    // spring open with the next one.
    if (details.hidden || isPlacing()) details.open = false;
    setText(heading, `${T('Метки')} ${marks?.length ?? 0}`);
    if (marks !== listed) list.replaceChildren(...(marks ?? []).map((mark) => new Option(mark.name, mark.id)));
    // Not at every refresh: the doctor may be typing.
    if (selected !== named) name.value = selected?.name ?? '';
    // Set after the options are replaced: a select can't take a value for which it has no option
    // yet.
    list.value = selected?.id ?? '';
    listed = marks;
    named = selected;
  });
  return details;
}

/**
 * The whole row depends on docksAxialCt, and the prompt within it also on placing.
 */
export function markControls(): HTMLElement {
  const prompt = shownWhile(isPlacing, el('span', {}, T('Выбери точку на срезе')));
  return shownWhile(docksAxialCt, el('div', { className: 'v3d-marks' }, addButton(), prompt, manager()));
}
