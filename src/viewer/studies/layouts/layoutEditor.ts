/** The dialog with all layouts of the doctor: names, order, and which open by themselves. */

import { openModal } from '../../../kit/dialogs/modal.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { type DocLayout, docLayouts, saveDocLayouts } from './docLayouts.ts';
import { ruleText } from './layoutTexts.ts';

const NONE = 'Раскладок пока нет. Расставьте серии по окнам и выберите «Окна ▾ → Запомнить как мою раскладку…».';
const ORDER = 'Если исследованию подходят две раскладки, открывается верхняя, остальные — в «Другая ▾» внизу окна.';

/** Another window may have changed the list meanwhile. */
function change(edit: (layouts: DocLayout[]) => void): void {
  const layouts = docLayouts();
  edit(layouts);
  saveDocLayouts(layouts);
}

function swap(layouts: DocLayout[], a: number, b: number): void {
  const [first, second] = [layouts[a], layouts[b]];
  if (!first || !second) return;
  layouts[a] = second;
  layouts[b] = first;
}

function remove(layouts: DocLayout[], place: number): void {
  const [removed] = layouts.splice(place, 1);
  if (removed && app.hang?.name === removed.name) app.hang = null;
}

/** Answers the name that the layout has then. */
function rename(place: number, wanted: string): string {
  const layouts = docLayouts();
  const layout = layouts[place];
  const old = layout?.name ?? '';
  if (!layout || !wanted || layouts.some(({ name }) => name === wanted)) return old;
  if (app.hang?.name === old) app.hang.name = wanted;
  if (app.hang?.undone === old) app.hang.undone = wanted;
  layout.name = wanted;
  saveDocLayouts(layouts);
  viewerEvents.emit('hangChanged');
  return wanted;
}

function row(layout: DocLayout, place: number, count: number, redraw: () => void): HTMLElement {
  const name = el('input', { type: 'text', className: 'field', value: layout.name, title: 'Название' });
  name.addEventListener('change', () => {
    name.value = rename(place, name.value.trim());
  });
  const auto = el('input', { type: 'checkbox', checked: layout.auto });
  auto.addEventListener('change', () =>
    change((layouts) => {
      if (layouts[place]) layouts[place].auto = auto.checked;
    }),
  );
  const button = (text: string, title: string, disabled: boolean, edit: (layouts: DocLayout[]) => void) => {
    const made = el('button', { type: 'button', className: 'button plain', textContent: text, title, disabled });
    made.addEventListener('click', () => {
      change(edit);
      redraw();
      viewerEvents.emit('hangChanged');
    });
    return made;
  };
  const autoTitle = 'Открывать подходящие исследования по этой раскладке автоматически';
  return el(
    'li',
    {},
    name,
    el('span', { className: 'quiet', textContent: `${ruleText(layout)} · ${layout.layout.replace('x', '×')}` }),
    el('label', { className: 'check', title: autoTitle }, auto, 'авто'),
    button('↑', 'Выше: из двух подходящих раскладок открывается верхняя', place === 0, (layouts) =>
      swap(layouts, place, place - 1),
    ),
    button('↓', 'Ниже', place === count - 1, (layouts) => swap(layouts, place, place + 1)),
    button('Удалить', 'Удалить раскладку', false, (layouts) => remove(layouts, place)),
  );
}

export function editDocLayouts(): void {
  const list = el('ul', { className: 'layout-list' });
  const draw = () => {
    const layouts = docLayouts();
    const rows = layouts.map((layout, place) => row(layout, place, layouts.length, draw));
    list.replaceChildren(...(rows.length ? rows : [el('li', { className: 'quiet', textContent: NONE })]));
  };
  draw();
  const close = el('button', { type: 'button', className: 'button', textContent: 'Закрыть' });
  const foot = el('footer', {}, el('span', { className: 'quiet', textContent: ORDER }), close);
  const modal = openModal({
    title: 'Мои раскладки',
    className: 'layout-editor',
    content: [list, foot],
    onClose: () => viewerEvents.emit('hangChanged'),
  });
  const { element } = modal;
  const leaveField = () => (document.activeElement as HTMLElement | null)?.blur();
  // Leaving a field keeps the name that was typed into it.
  for (const type of ['cancel', 'pointerdown'] as const)
    element.addEventListener(type, ({ target }) => target === element && leaveField(), true);
  for (const type of ['keydown', 'keyup'] as const)
    element.addEventListener(type, (event) => {
      event.stopPropagation();
      if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.target.blur();
    });
  close.addEventListener('click', modal.close);
  element.tabIndex = -1;
  element.focus();
}
