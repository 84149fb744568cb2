/** The choice of key images for the end of the Word document. */
import type { WordFrame } from '../../base/records/report.ts';
import { T } from '../../i18n/language.ts';
import { keyOf } from '../../kit/commands/commands.ts';
import type { Modal } from '../../kit/dialogs/modal.ts';
import { el } from '../../kit/dom.ts';
import { keysOf } from '../../viewer/notes/studyNotes.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { action, answers, openBox } from '../elements/dialogs.ts';
import { ui } from '../elements/elements.ts';
import { MOST_FRAMES } from './frameLimits.ts';
import { framesAnew, wordFrames } from './frames.ts';

/**
 * Lets the doctor tick key images for the Word document and shows their number on the button. The
 * choice is a set of ids in the study's wordFrames, matched against the present notes at each use.
 * This variable holds the one open box with the study it was opened for, so that the box can be
 * closed when another study is shown and a second one is not opened over it.
 */
let openPicker: (Modal & { held: StudyReport }) | null = null;
// Another patient's images may have come beneath it.
reportEvents.on('shown', () => openPicker?.held !== panel.shown && openPicker?.close());

/** One that was removed from the notes drops out by itself. */
const selectedKeys = (held: StudyReport) => keysOf(held.uid).filter(({ id }) => held.wordFrames.has(id));

export const selectedWordFrames = (held: StudyReport): Promise<WordFrame[]> => framesAnew(selectedKeys(held));

export function drawFramesButton(): void {
  // Counted through wordFrames, so a chosen image without a usable picture is left out here just
  // as it is from the document.
  const count = panel.shown ? wordFrames(selectedKeys(panel.shown)).length : 0;
  const key = keyOf('reportFrames');
  ui.frames.textContent = T('Снимки для Word…') + (count ? ` · ${count}` : '');
  ui.frames.title = T('Выбрать ключевые снимки для документа') + (key ? ` (${key})` : '');
}

export function pickFrames(): void {
  const held = panel.shown;
  if (openPicker) {
    openPicker.element.querySelector<HTMLElement>('.cross')?.focus();
    return;
  }
  if (!held) return;

  const offered = wordFrames(keysOf(held.uid));
  const boxes = offered.map(({ id }) => el('input', { type: 'checkbox', value: id, checked: held.wordFrames.has(id) }));
  const chosen = () => boxes.filter(({ checked }) => checked).map(({ value }) => value);
  const limit = () => {
    // At the limit only the unticked boxes are disabled, so one can still be given up for another:
    // with 12 of 15 ticked, the other 3 are locked until a tick is removed.
    const full = chosen().length >= MOST_FRAMES;
    for (const one of boxes) one.disabled = full && !one.checked;
  };
  const entries = offered.map(({ image, caption }, i) =>
    el(
      'label',
      {},
      el('img', { loading: 'lazy', src: image, alt: '' }),
      boxes[i],
      el('span', { className: 'no-i18n' }, caption),
    ),
  );
  const done = () => {
    // Only this button changes the choice, so "Отмена" keeps the earlier one. The set must be in
    // place before the box closes, because onClose redraws the button with its count.
    held.wordFrames = new Set(chosen());
    box.close();
  };
  // The 12 is written out in the text, so a change of MOST_FRAMES has to be made here as well.
  const hint = offered.length
    ? 'Отметьте снимки, которые нужно добавить в конец документа. Можно выбрать до 12.'
    : 'Сначала отметьте нужные снимки звездой в «Заметках»';
  const box = openBox({
    title: 'Снимки для Word',
    className: 'rep-frames',
    content: [
      el('p', {}, hint),
      el('div', { className: 'rep-scroll', hidden: !offered.length, onchange: limit }, ...entries),
      answers(
        action('Отмена', () => box.close()),
        action('Готово', done, 'primary'),
      ),
    ],
    onClose() {
      openPicker = null;
      drawFramesButton();
    },
  });
  openPicker = { ...box, held };
  // The earlier choice may already be full, and no change event has fired yet.
  limit();
  // With a full choice the first box may be a locked one, which cannot take the focus.
  boxes.find(({ disabled }) => !disabled)?.focus();
}
