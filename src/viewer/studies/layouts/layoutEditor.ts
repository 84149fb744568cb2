/** The dialog with all layouts of the doctor: names, order, and which open by themselves. */

import { openModal } from '../../../kit/dialogs/modal.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { type DocLayout, docLayouts, saveDocLayouts } from './docLayouts.ts';
import { ruleText } from './layoutTexts.ts';

const NONE = 'Раскладок пока нет. Расставьте серии по окнам и выберите «Окна ▾ → Запомнить как мою раскладку…».';
const ORDER = 'Если исследованию подходят две раскладки, открывается верхняя, остальные — в «Другая ▾» внизу окна.';

/**
 * Changes the freshly read list in place; `change` saves it afterwards.
 */
type Edit = (layouts: DocLayout[], place: number) => void;

/** Another window may have changed the list meanwhile, so the layout is found by its name. */
function change(wanted: string, edit: Edit): void {
  const layouts = docLayouts();
  const place = layouts.findIndex(({ name }) => name === wanted);
  if (place < 0) return;
  edit(layouts, place);
  saveDocLayouts(layouts);
}

/**
 * The target place counts in the list without the moved layout: in A, B, C, moving B down leaves
 * A, C and inserts at 2, giving A, C, B. Zero is the lower limit because splice counts a negative
 * place from the end.
 */
function move(layouts: DocLayout[], place: number, by: -1 | 1): void {
  const [moved] = layouts.splice(place, 1);
  layouts.splice(Math.max(0, place + by), 0, moved!);
}

/**
 * A study that stands in the deleted layout loses its record, and with it the strip that names the
 * layout.
 */
function remove(layouts: DocLayout[], place: number): void {
  const [removed] = layouts.splice(place, 1);
  if (app.hang?.name === removed!.name) app.hang = null;
}

/** Answers the name that the layout has then. */
function rename(old: string, wanted: string): string {
  const layouts = docLayouts();
  const layout = layouts.find(({ name }) => name === old);
  // Names are the keys by which layouts are found, so an empty or taken one is refused. An
  // unchanged name counts as taken and ends here too.
  if (!layout || !wanted || layouts.some(({ name }) => name === wanted)) return old;
  // The open study's record refers to the layout by name and has to follow, whether the layout is
  // in use or undone.
  if (app.hang?.name === old) app.hang.name = wanted;
  if (app.hang?.undone === old) app.hang.undone = wanted;
  layout.name = wanted;
  saveDocLayouts(layouts);
  viewerEvents.emit('hangChanged');
  return wanted;
}

function row(layout: DocLayout, place: number, count: number, redraw: () => void): HTMLElement {
  // The name under which the stored layout can be found now. The handlers below share it, since
  // `layout.name` goes stale after a rename without a redraw.
  let known = layout.name;
  const name = el('input', { type: 'text', className: 'field', value: known, title: 'Название' });
  name.addEventListener('change', () => {
    known = rename(known, name.value.trim());
    name.value = known;
  });
  const auto = el('input', { type: 'checkbox', checked: layout.auto });
  auto.addEventListener('change', () =>
    change(known, (layouts, at) => {
      layouts[at]!.auto = auto.checked;
    }),
  );
  // Redraws even if the layout was no longer in the list, so that rows of layouts deleted
  // elsewhere disappear. `disabled` follows the places at drawing time.
  const button = (text: string, title: string, disabled: boolean, edit: Edit) => {
    const made = el('button', { type: 'button', className: 'button plain', textContent: text, title, disabled });
    made.addEventListener('click', () => {
      change(known, edit);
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
    button('↑', 'Выше: из двух подходящих раскладок открывается верхняя', place === 0, (layouts, at) =>
      move(layouts, at, -1),
    ),
    button('↓', 'Ниже', place === count - 1, (layouts, at) => move(layouts, at, 1)),
    button('Удалить', 'Удалить раскладку', false, remove),
  );
}

export function editDocLayouts(): void {
  const list = el('ul', { className: 'layout-list' });
  // Builds the rows anew from the storage and hands itself to them as `redraw`.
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
    // The "авто" boxes save without an event, so listeners learn of them here.
    onClose: () => viewerEvents.emit('hangChanged'),
  });
  const { element } = modal;
  // Blurring a field with a changed text fires its change event, which runs `rename`.
  const leaveField = () => (document.activeElement as HTMLElement | null)?.blur();
  // Leaving a field keeps the name that was typed into it.
  for (const type of ['cancel', 'pointerdown'] as const)
    element.addEventListener(type, ({ target }) => target === element && leaveField(), true);
  for (const type of ['keydown', 'keyup'] as const)
    element.addEventListener(type, (event) => {
      // Keys pressed in the dialog don't bubble on to listeners further up the page.
      event.stopPropagation();
      if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.target.blur();
    });
  close.addEventListener('click', modal.close);
  // A tabIndex of -1 lets the dialog itself take the focus from code without becoming a Tab stop.
  element.tabIndex = -1;
  element.focus();
}
