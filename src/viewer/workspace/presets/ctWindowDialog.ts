/** Asks for the name, values and key of an own CT window. */

import { T } from '../../../i18n/language.ts';
import { openModal } from '../../../kit/dialogs/modal.ts';
import { el } from '../../../kit/dom.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { type CtUserPreset, ctUserPresets } from '../../display/presets/storedPresets.ts';

/**
 * Counted in characters; the fields for level and width have the same limit.
 */
const LONGEST_NAME = 24;

/** The number at the start of a text that may have a decimal comma, a real minus sign and spaces, as in "1 500". */
function numberIn(text: string): number {
  // Spaces go first, because parseFloat stops at the first one and would read "1 500" as 1.
  // Letters after the number do no harm: "1500 HU" gives 1500. A text without a number at its
  // start gives NaN, which the submit handler refuses.
  return Number.parseFloat(text.replace(/\s/g, '').replace(',', '.').replace('−', '-'));
}

/**
 * One entry for each of the five slots. A taken slot names the preset that would be replaced, and
 * a slot without a hotkey is shown by its number.
 */
function slotOptions(kept: readonly CtUserPreset[], proposed: number): HTMLOptionElement[] {
  return [1, 2, 3, 4, 5].map((slot) => {
    const taken = kept.find(({ n }) => n === slot);
    const key = hotkeys.label(`wlUser${slot}`) || `№${slot}`;
    const option = new Option(taken ? `${key} — ${T('вместо')} «${taken.name}»` : key, String(slot));
    option.selected = slot === proposed;
    return option;
  });
}

/** Null when the doctor cancels. */
export function askCtWindow(view: { wc: number; ww: number }): Promise<CtUserPreset | null> {
  const kept = ctUserPresets();
  // The lowest free slot, or 1 when all five are taken. With 1, 2 and 4 kept, it proposes 3.
  const proposed = [1, 2, 3, 4, 5].find((slot) => !kept.some(({ n }) => n === slot)) ?? 1;
  const input = (value: string, mode = 'text') =>
    el('input', { className: 'field', value, inputMode: mode, maxLength: LONGEST_NAME });
  const name = input(T(`Окно ${proposed}`));
  const level = input(String(Math.round(view.wc)), 'decimal');
  const width = input(String(Math.round(view.ww)), 'decimal');
  const slot = el('select', { className: 'field' }, ...slotOptions(kept, proposed));
  const row = (text: string, field: HTMLElement) => el('label', { className: 'row' }, el('span', {}, text), field);
  const cancel = el('button', { type: 'button', className: 'button' }, 'Отмена');
  const form = el(
    'form',
    { className: 'dialog-form' },
    row('Название', name),
    row('Уровень, HU', level),
    row('Ширина, HU', width),
    row('Клавиша', slot),
    el('div', { className: 'answers' }, cancel, el('button', { className: 'button primary' }, 'Сохранить')),
  );

  return new Promise((resolve) => {
    // Stays null until a valid submit, so that closing the dialog in any other way resolves the
    // promise as a cancel.
    let answer: CtUserPreset | null = null;
    const dialog = openModal({
      title: 'Своё окно КТ',
      className: 'ct-window',
      content: [form],
      onClose: () => resolve(answer),
    });
    cancel.addEventListener('click', dialog.close);
    form.addEventListener('submit', (event) => {
      // Without this the browser would submit the form and load the page anew.
      event.preventDefault();
      const own = {
        n: Number(slot.value),
        name: name.value.trim(),
        wc: numberIn(level.value),
        ww: numberIn(width.value),
      };
      // The width is tested by a negated comparison, so that NaN is refused along with widths
      // below 1. After a refusal the dialog stays open with what was typed.
      if (!own.name || !Number.isFinite(own.wc) || !(own.ww >= 1)) {
        showStatus(T('Введите название, уровень и ширину (больше 0)'));
        return;
      }
      // Must be set before the dialog closes, since onClose resolves with whatever the answer
      // holds then.
      answer = own;
      dialog.close();
    });
    name.focus();
    name.select();
  });
}
