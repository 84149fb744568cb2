/** The column beside the text: the region's pathologies, and the list and actions of the open one. */
import type { KbRegion } from '../../../base/records/knowledgeBase.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref } from '../../../kit/preferences/preferences.ts';
import { isFree } from '../../editor/state.ts';
import { action } from '../../elements/dialogs.ts';
import { panelDocument, tell, ui, words } from '../../elements/elements.ts';
import { hints, waiting } from '../conclusion.ts';
import { removeMark } from './inReport.ts';
import {
  addAction,
  assistant,
  confirmAll,
  current,
  drop,
  type Finding,
  redraw,
  settle,
  start,
  tellOpened,
} from './liveDraft.ts';
import { isInUse, isSwitchedOn, model, restyle, switchModel } from './model.ts';
import { chip, signList } from './signList.ts';

/**
 * Places in the row while it is shortened, the chip for the rest included.
 */
const MOST_CHIPS = 8;

/**
 * Once set it holds for every region until the page is loaded again.
 */
let allChips = false;
/** The finding and the open row that the column was last drawn with. */
let drawn = { finding: '', row: '' };

const titled = (title: string, button: HTMLElement) => Object.assign(button, { title });
/**
 * The small label marks what the neural network wrote, so that it isn't taken for the doctor's own
 * text or the knowledge base.
 */
const fromModel = (title: string) => el('h4', {}, title, el('small', {}, 'нейросеть'));

function caption({ name }: KbRegion): HTMLElement {
  const box = el('input', { type: 'checkbox', checked: isSwitchedOn(), onchange: () => switchModel(box.checked) });
  const title =
    'Понимать разговорные и сокращённые слова с помощью нейросети. Ей передаются только слова, сказанные помощнику';
  return el(
    'header',
    {},
    el('b', {}, 'Помощник'),
    words(name),
    el('label', { className: 'check', title }, box, 'нейросеть'),
  );
}

/**
 * Of 12 pathologies the first 7 are shown, and "ещё 5…" takes the eighth place. If the tenth is
 * open it is shown too, and the chip says 4. Exactly 8 fit without shortening.
 */
function pathologyChips({ pathologies }: KbRegion, open?: string): HTMLElement {
  const few = !allChips && pathologies.length > MOST_CHIPS;
  const shown = pathologies.filter(({ id }, i) => !few || i < MOST_CHIPS - 1 || id === open);
  // The opening is announced only if `start` reports success.
  const chips = shown.map(({ id, name }) =>
    chip(words(name), () => start(id) && tellOpened(), { name: id, ariaPressed: String(id === open) }),
  );
  const showAll = () => {
    allChips = true;
    redraw();
  };
  return el(
    'div',
    { className: 'assist-chips' },
    ...chips,
    few && chip(`ещё ${pathologies.length - shown.length}…`, showAll),
  );
}

/**
 * False when there is nothing to remind of. Advice from the model is hidden as soon as the model
 * is no longer in use.
 */
function advice(): HTMLElement | false {
  const { check = [], consider = [] } = (isInUse() && model.advice) || {};
  const items = (texts: string[]) =>
    texts.map((text, i) => {
      const remove = () => {
        // This changes the model's own list, so the reminder stays away at later redraws. The
        // redraw is needed because the other buttons keep the index that they were made with.
        texts.splice(i, 1);
        redraw();
      };
      return el('p', {}, words(text), removeMark('Убрать это напоминание', remove));
    });
  return (
    check.length + consider.length > 0 &&
    el(
      'section',
      { className: 'assist-advice' },
      fromModel('Обратите внимание'),
      ...items(check),
      consider.length > 0 && el('h4', {}, 'С чем сравнить'),
      ...items(consider),
      el('small', {}, 'Напоминания по вашим словам. Нейросеть не видит снимков, в описание это не попадает.'),
    )
  );
}

function restyled(text: string): HTMLElement {
  // The message appears only when `settle` has accepted the text.
  const take = () =>
    settle(true, text) && tell('Текст в вашем стиле стал обычным текстом раздела: его можно править руками');
  const leave = () => {
    // `card` shows the proposal only while this text isn't empty, so emptying it dismisses the
    // proposal and leaves the report alone.
    model.restyled = '';
    redraw();
  };
  return el(
    'section',
    { className: 'assist-restyled' },
    fromModel('В вашем стиле'),
    el('p', {}, words(text)),
    el('div', { className: 'assist-actions' }, action('Взять этот текст', take), action('Оставить как есть', leave)),
    el('small', {}, 'Числа и стороны сверены с вашим текстом. Прочитайте перед тем, как взять.'),
  );
}

/**
 * Conclusion and length are not changed here directly. Each button adds an entry to the draft, and
 * the choices are what those entries add up to when replayed.
 */
function actions(finding: Finding): HTMLElement {
  // `concl` is null until a conclusion is offered; with "offer" or "ok" its button is gone.
  const { concl, short } = finding.choices;
  const offerConclusion = () => {
    addAction({ k: 'concl', v: 'offer' }, 'предложено');
    tell('Заключение собрано из вашего выбора. Оно стоит в разделе заключения и ждёт вашего решения');
  };
  // The entry holds the opposite of the present length, and the second argument names the new one:
  // a short text becomes "полная".
  const shorten = action('Сжать', () => addAction({ k: 'short', v: !short }, short ? 'полная' : 'короткая'));
  shorten.ariaPressed = String(short);
  return el(
    'div',
    { className: 'assist-actions' },
    !concl &&
      titled('Сформулировать заключение и рекомендации по выбранному', action('Собрать заключение', offerConclusion)),
    titled('Короткая запись того же самого, только главное', shorten),
    isInUse() &&
      loadPref('osr_ai_style', '1') === '1' &&
      titled(
        'Нейросеть предложит тот же текст в манере вашего шаблона. Числа и стороны она менять не может',
        action('В моём стиле', () => restyle(finding)),
      ),
    titled('Убрать помощника и его текст из описания', action('Убрать помощника', drop)),
  );
}

/**
 * Builds what stands under the chips for the open finding, from the signs down to the actions.
 * False takes the place of a part that has nothing to show.
 */
function card(finding: Finding): (Node | false)[] {
  const { pathology, choices } = finding;
  // The number of typical options that still wait for the doctor's word. At zero the button that
  // confirms them all is left out.
  const { offered } = waiting(pathology, choices);
  const confirm = action(`Всё типичное верно (${offered})`, () => confirmAll(finding), 'primary assist-confirm');
  return [
    ...signList(finding),
    offered > 0 && titled('Подтвердить все предложенные типичные пункты', confirm),
    // What is not given yet stands open in the list of signs.
    ...hints(pathology, choices)
      .filter(({ done }) => done)
      .map(({ t }) => el('p', { className: 'assist-reminder' }, words(t))),
    advice(),
    !!model.restyled && restyled(model.restyled),
    actions(finding),
  ];
}

/**
 * In free mode the network sorts what is said into sections by itself, so a pathology is optional
 * there. Otherwise speech goes to the open section until one is named.
 */
const invitation = () =>
  isFree()
    ? 'Говорите всё, что видите: нейросеть сама разложит сказанное по разделам. Если хотите описать патологию по пунктам, выберите её здесь.'
    : 'Назовите патологию вслух или выберите её здесь. Появится короткий список того, что принято описать, а текст встанет прямо в описание. Пока патология не названа, всё сказанное идёт в открытый раздел как обычно.';

/** Null hides it. Scroll position and focus survive, though every element is made anew. */
export function drawColumn(region: KbRegion | null): void {
  const column = ui.slots.assistantColumn;
  // Read before the column is emptied, as the new list starts at the top. Zero serves when the
  // column was hidden.
  const { scrollTop = 0 } = column.querySelector('.assist-scroll') ?? {};
  const buttons = () => [...column.querySelectorAll('button')];
  // Focus is remembered as a place among the buttons, since the elements themselves are about to
  // go. The panel may stand in a window of its own, so its document is asked. Without a focused
  // button this is -1, which finds nothing at the end.
  const focused = buttons().indexOf(panelDocument().activeElement as HTMLButtonElement);
  column.replaceChildren();
  // Hiding leaves `drawn` as it was, so the same finding doesn't jump into view when the column
  // comes back.
  if (!region) return;
  const finding = current();
  const body = finding ? card(finding) : [el('p', {}, invitation())];
  const scroll = el('div', { className: 'assist-scroll' }, pathologyChips(region, finding?.draft.p), ...body);
  column.append(caption(region), scroll);
  // Only an element that is in the document and laid out can scroll, so this has to follow the
  // `append`.
  scroll.scrollTop = scrollTop;
  // In a low window the chips fill the column, and what has just opened would stand below its edge.
  const now = { finding: finding?.draft.p ?? '', row: assistant.openRow };
  // It comes after the old position is restored, or that would undo it. The comparison keeps
  // ordinary redraws from pulling the list away from where the doctor has scrolled.
  if (now.finding !== drawn.finding) scroll.querySelector('.assist-row')?.scrollIntoView({ block: 'start' });
  // With "nearest" nothing moves if the options are in view already.
  if (now.row !== drawn.row) scroll.querySelector('.assist-options')?.scrollIntoView({ block: 'nearest' });
  drawn = now;
  // The buttons are looked up anew, as the earlier ones are gone. A plain `focus` could scroll the
  // list away from the position just set.
  buttons()[focused]?.focus({ preventScroll: true });
}
