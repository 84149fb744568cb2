/** Left of the pictures the tasks and the planes; right of them the results and corrections. */

import type { StudyRecord } from '../../../../base/records/series.ts';
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import type { ProgramResult } from '../../../../report/addToReport.ts';
import { button, noteLine } from '../../shared/controls.ts';
import { fmt } from '../../shared/format.ts';
import { HEART_NUMBERS } from '../../shared/heartFindings.ts';
import { resultButtons } from '../../shared/resultButtons.ts';
import { taskButtons } from '../../shared/taskButtons.ts';
import type { FlowPlane } from '../state/planes.ts';
import { flowFinds, measured, reportLines } from '../state/results.ts';
import type { FlowSession } from '../state/session.ts';
import { VESSELS } from '../state/vessels.ts';
import { showResults } from './resultsPanel.ts';

function planeButton(plane: FlowPlane, session: FlowSession): HTMLElement {
  const { seriesNumber, seriesDesc } = plane.vel[0]!;
  // An absent series number or a blank description leaves no stray separator, since empty parts
  // are filtered out before joining.
  const name = [`${T('Серия')} ${seriesNumber || ''}`.trim(), seriesDesc.trim()];
  const venc = plane.scale?.venc;
  const vessels = plane.vessels.map(({ id }) => T(VESSELS[id].name)).join(', ');
  const details = [T(`${plane.nt} фаз`), venc && T(`VENC ${fmt(venc)} см/с`), vessels];
  return button(
    { className: 'no-i18n', ariaPressed: String(plane === session.plane), onclick: () => session.openPlane(plane) },
    name.filter(Boolean).join(' · '),
    el('small', {}, details.filter(Boolean).join(' · ')),
  );
}

export function leftColumn(session: FlowSession, study: StudyRecord): HTMLElement {
  const list = el('div', { className: 'cd-series' });
  // The buttons are built only on `changed`, so the list stays empty until the session's first
  // refresh. They are all replaced each time, which keeps the pressed state, VENC and vessel names
  // current.
  session.events.on('changed', () => list.replaceChildren(...session.planes.map((one) => planeButton(one, session))));
  return el('aside', { className: 'cd-left' }, taskButtons('flow', study), el('h3', {}, 'Серии'), list);
}

function checkBox(text: string, title: string, onChange: (on: boolean) => void) {
  const input = el('input', { type: 'checkbox', onchange: () => onChange(input.checked) });
  // The input is handed back too, so that a caller can set its state later, as is done for `swap`.
  return { input, label: el('label', { className: 'check', title }, input, text) };
}

function corrections(session: FlowSession): HTMLElement[] {
  // These two switches concern all planes and aren't part of the stored work, so a refresh is
  // enough. The flow direction and the VENC belong to a plane and go through `setVessel` and
  // `change`, which also record and save them.
  const switchOf = (name: 'bg' | 'unwrap') => (on: boolean) => {
    session.corrections[name] = on;
    session.refresh();
  };
  const background = checkBox(
    'Коррекция фона по неподвижным тканям',
    'Плоскость, подогнанная к скорости неподвижных тканей, вычитается из скорости: убирает небольшой сдвиг нуля',
    switchOf('bg'),
  );
  const aliasing = checkBox(
    'Устранить наложение скорости',
    'Если скорость в сосуде выше VENC, такие пиксели показывают обратный знак. Программа возвращает их на место внутри контура',
    switchOf('unwrap'),
  );
  // Relies on a picked vessel being there: the `changed` handler below disables the box whenever
  // there is none.
  const swap = checkBox(
    'Поменять направление «вперёд»',
    'Что считать потоком вперёд. Обычно программа выбирает сама: вперёд — направление большей части потока',
    (flip) => session.setVessel({ ...session.vessel!, flip }),
  );
  const venc = el('input', { className: 'field', inputMode: 'decimal', size: 5 });
  venc.onchange = () => {
    // Accepts a decimal comma, so "62,5" is 62.5. An empty field, text, a negative or an infinite
    // number all become 0, which stands for no typed VENC.
    const typed = Number(venc.value.replace(',', '.'));
    session.change({ vencTyped: typed > 0 && Number.isFinite(typed) ? typed : 0 });
  };
  // Brings the fields in line with the open plane and picked vessel. Setting `checked` or `value`
  // from code fires no change event, so this can't set off another round.
  session.events.on('changed', () => {
    const { scale, vencTyped } = session.plane;
    Object.assign(swap.input, { checked: !!session.vessel?.flip, disabled: !session.vessel });
    // Whole values are shown without decimals, others with one.
    venc.value = scale?.venc ? fmt(scale.venc, scale.venc % 1 ? 1 : 0) : '';
    // Locked only where the files give the scale by a rule other than `range`. A typed value keeps
    // the field open, or it could not be taken back.
    venc.disabled = !!scale && scale.rule !== 'range' && !vencTyped;
    venc.title = venc.disabled
      ? 'Кодирование скорости взято из файлов'
      : 'Кодирование скорости серии: если в файлах его нет или оно неверно, введите своё';
  });
  return [background.label, aliasing.label, swap.label, el('label', { className: 'flow-venc' }, 'VENC, см/с', venc)];
}

export function rightColumn(session: FlowSession, study: StudyRecord): HTMLElement {
  const results = el('div', { className: 'flow-results' });
  const { element, note } = noteLine();
  // Passed on as a function, so the numbers are gathered from the session's state when it is
  // called, not when the column is built.
  function result(): ProgramResult {
    const all = measured(session.planes);
    const lines = reportLines(all, session.corrections);
    return { source: 'heart-flow', ...HEART_NUMBERS, lines, finds: flowFinds(all) };
  }
  const actions = resultButtons(study, result, note);
  session.events.on('note', note);
  session.events.on('changed', () => {
    showResults(results, session);
    // One measured vessel on any plane is enough, even if the open plane has none, because the
    // report covers all planes.
    actions.enable(measured(session.planes).length > 0);
  });
  const heading = el('h3', {}, 'Коррекции');
  return el('aside', { className: 'cd-right' }, results, heading, ...corrections(session), actions.element, element);
}
