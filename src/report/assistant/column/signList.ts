/** The list of what is usually described for the open pathology: its sizes, then its signs. */
import type { KbMeasure, KbPathology, KbSign } from '../../../base/records/knowledgeBase.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { tell, words } from '../../elements/elements.ts';
import { capitalised } from '../../language/finishSentence.ts';
import type { AssistChoices } from '../choices.ts';
import { type PieceState, sizeFull, sizeText } from '../compose.ts';
import { givenSizes, SIZE, typicalOption } from '../conditions.ts';
import { addAction, assistant, type Finding, redraw } from './liveDraft.ts';

const SKIP = 'не описывать';
/**
 * A row in state `none` or `skip` has no entry here, so its lookup gives undefined.
 */
const MARKS: Partial<Record<PieceState, string>> = { ok: '✓', sug: 'типично' };

/**
 * `more` is spread last, so it may override the properties set here. Type `button` keeps a click
 * from submitting a form around it.
 */
export const chip = (text: Node | string, onclick: () => unknown, more: Partial<HTMLButtonElement> = {}) =>
  el('button', { type: 'button', className: 'assist-chip', onclick, ...more }, text);

interface Row {
  id: string;
  label: string;
  state: PieceState;
  value: Node | string;
  /** What stands under it while it is open. */
  options: HTMLElement[];
}

/** A second click on the same chip takes the choice back. */
function choiceChip(id: string, label: string, value: number | 'skip', name: string, { sel }: AssistChoices) {
  // Compared strictly, since option 0 is a real choice and must not pass for an unset one.
  const chosen = sel[id] === value;
  function pick(): void {
    const got = `${label}: ${chosen ? T('выбор снят') : name}`;
    // Emptied before the action is added, so a list drawn from then on has this row closed.
    assistant.openRow = '';
    addAction({ k: 'pick', sign: id, v: chosen ? null : value }, got);
    tell(got);
  }
  return chip(words(name), pick, { ariaPressed: String(chosen) });
}

function sizesRow(measure: KbMeasure, choices: AssistChoices): Row {
  const { slots, unit } = measure;
  const label = slots.length > 1 ? T('Размеры') : capitalised(slots[0]!);
  // One given size is enough to show numbers in place of the invitation. With 18 and 12 in the
  // outer of three slots the row reads `18 × … × 12 мм`, yet its state stays `none` until no slot
  // is null.
  const some = givenSizes(choices).length > 0;
  const [invitation, how] =
    unit === '%'
      ? ['продиктуйте число', 'Продиктуйте или напечатайте число.']
      : [
          'измерьте или продиктуйте',
          'Каждое измерение на снимке встаёт в следующее свободное место. Можно продиктовать «18 на 14 на 12» или назвать размер по имени.',
        ];
  return {
    id: SIZE,
    label,
    state: choices.sel[SIZE] === 'skip' ? 'skip' : sizeFull(choices) ? 'ok' : 'none',
    value: some ? words(sizeText(measure, choices, '…')) : invitation,
    options: [
      el('p', {}, words(`${slots.join(' × ')}, ${unit}. `), how),
      ...(some ? [chip('стереть размеры', () => addAction({ k: 'clear' }, 'стёрты'))] : []),
      choiceChip(SIZE, label, 'skip', T(SKIP), choices),
    ],
  };
}

function signRow(sign: KbSign, pathology: KbPathology, choices: AssistChoices): Row {
  const { id, label, options } = sign;
  const chosen = choices.sel[id];
  // With no typical option the index is -1, which finds neither an option to show nor a chip to
  // mark.
  const typical = typicalOption(sign, pathology, choices) ?? -1;
  // For `skip` the index becomes NaN and nothing is found. That is why the state below tests
  // `skip` before it tests for a missing option.
  const shown = options[Number(chosen ?? typical)];
  const chips = options.map(({ c }, i) => choiceChip(id, label, i, c, choices));
  // Any choice, `skip` included, ends the suggestion.
  if (chosen === undefined) chips[typical]?.classList.add('sug');
  const skip = choiceChip(id, label, 'skip', T(SKIP), choices);
  skip.title = 'Предложение с этим пунктом не войдёт в текст';
  return {
    id,
    label,
    state: chosen === 'skip' ? 'skip' : !shown ? 'none' : chosen === undefined ? 'sug' : 'ok',
    value: shown ? words(shown.c) : 'не указано',
    options: [...chips, skip],
  };
}

/**
 * The rows are built anew on each call, sizes first, then the signs in the card's order. One
 * shared id tells which row is open, so opening a row closes the one before.
 */
export function signList({ pathology, choices }: Finding): HTMLElement[] {
  const { measure, signs } = pathology;
  const rows = [
    ...(measure ? [sizesRow(measure, choices)] : []),
    ...signs.map((sign) => signRow(sign, pathology, choices)),
  ];
  return rows.flatMap(({ id, label, state, value, options }) => {
    const open = assistant.openRow === id;
    // `open` is fixed when the row is built, hence the redraw after the id changes.
    const toggle = () => {
      assistant.openRow = open ? '' : id;
      redraw();
    };
    const row = el(
      'button',
      { type: 'button', name: id, className: `assist-row ${state}`, ariaExpanded: String(open), onclick: toggle },
      words(label),
      el('b', {}, state === 'skip' ? SKIP : value),
      el('small', {}, MARKS[state]),
    );
    // The options follow their button as a sibling, not inside it; flatMap levels the pair into
    // the list.
    return open ? [row, el('div', { className: 'assist-options' }, ...options)] : row;
  });
}
