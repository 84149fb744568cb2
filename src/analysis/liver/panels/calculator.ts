/** The steatosis calculator: the four signals of a pair, taken from the regions or typed by hand. */
import { T } from '../../../i18n/language.ts';
import { button, el } from '../../../kit/dom.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import type { LiverTotal } from '../core/liverTotal.ts';
import { fix, parseNumber, pct } from '../core/numberText.ts';
import type { SignalKey, Signals } from '../state.ts';
import { message, section } from './parts.ts';

/**
 * The order matters: each row passes its in-phase key first, and the position of a key picks its
 * heading.
 */
const HEADS = ['в фазе', 'в противофазе'] as const;

/** Changes `typed` in place. */
export function calculator({ signals, ffCalc, ffNorm }: LiverTotal, typed: Partial<Signals>): HTMLElement {
  function field(key: SignalKey, ariaLabel: string): HTMLElement {
    const value = Number.isFinite(signals[key]) ? fix(signals[key]) : '';
    const className = key in typed ? 'field typed' : 'field';
    const input = el('input', { type: 'text', inputMode: 'decimal', className, value, ariaLabel });
    input.dataset.keep = key;
    // Stored at every keystroke, so that a refresh in between loses nothing.
    input.oninput = () => {
      // Text that is not a number removes the key instead of storing NaN, so a key in `typed`
      // stands for a usable number and the region's own value can return.
      const number = parseNumber(input.value);
      if (Number.isFinite(number)) typed[key] = number;
      else delete typed[key];
    };
    // The refresh waits for the end of the edit, because rebuilding the panel at each keystroke
    // would replace the field being typed in.
    input.onchange = Charts.refresh;
    return input;
  }
  const row = (organ: string, keys: SignalKey[]) => [
    el('span', {}, organ),
    ...keys.map((key, i) => field(key, `${T(organ)}, ${T(HEADS[i]!)}`)),
  ];
  const typedKeys = Object.keys(typed) as SignalKey[];
  function forget(): void {
    // The keys are deleted one by one since the caller holds this same object; a new empty one
    // would leave the old numbers in force there.
    for (const key of Object.keys(typed)) delete typed[key as SignalKey];
    Charts.refresh();
  }
  const [ip, op] = HEADS.map((head) => T(head));
  // By the printed formula, signals of 400 and 300 give 100 / 800 = 12.5%.
  const line = (text: string, value: number) => el('p', {}, `${text}: `, el('b', {}, pct(value)));
  const details = section(
    'calc',
    'Калькулятор стеатоза',
    message('Средний сигнал областей. Числа подставлены из областей, их можно изменить.'),
    el(
      'div',
      { className: 'liver-signals' },
      ...['', ...HEADS].map((head) => el('small', {}, head)),
      ...row('Печень', ['li', 'lo']),
      ...row('Селезёнка', ['si', 'so']),
    ),
    line(`${T('Доля жира')} = (${ip} − ${op}) / (2 × ${ip})`, ffCalc),
    line(T('С нормировкой на селезёнку'), ffNorm),
    typedKeys.length > 0 && button('Вернуть числа из областей', forget, { className: 'button plain' }),
  );
  // Typed numbers override the regions, so the section opens by itself while there are any.
  details.open = typedKeys.length > 0;
  return details;
}
