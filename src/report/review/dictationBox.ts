/** The box of the free dictation: what belongs to its text, which stands below it, or the review of its draft below the sections. */
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { change } from '../document/changes.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { noVoice, type OpenReport } from '../editor/openReport.ts';
import { isFree, isSimple, panel, shownReport } from '../editor/state.ts';
import { button, setLabel, ui } from '../elements/elements.ts';
import { closeReportMenu } from '../elements/menu.ts';
import { impressionOffer } from './conclusion.ts';
import { isAssembling, isAtRest } from './draftState.ts';
import { markedOffer } from './marks.ts';
import { asked } from './questions.ts';
import { insertImpression } from './reviewActions.ts';
import { boxButton, type Note, reviewNotes, variantGroups } from './reviewNotes.ts';
import { asmDone, takeDraft } from './takeDraft.ts';

const rawHint = el('p', { className: 'quiet' });
const clear = button('Очистить надиктованное', 'Стереть только текст в этом поле', 'plain');
const rawHead = el('header', {}, el('h3', {}, 'Надиктовано'), clear);
const card = el('div', { id: 'report-offer', className: 'rep-offer' });
const notes = el('div', { id: 'report-notes', className: 'rep-notes' });
const confirmLine = el('p', { id: 'report-confirm', className: 'rep-confirm', role: 'alert' });
const decisions = el('div', { className: 'rep-decisions' });

/** All parts stay in place and are only emptied or hidden, so that typing and scrolling are never disturbed. */
const box = el(
  'div',
  { className: 'rep-dictation-box' },
  rawHead,
  rawHint,
  el('div', { className: 'rep-review-scroll' }, card, notes),
  confirmLine,
  decisions,
);

const fill = (part: HTMLElement, content: Note[]) =>
  part.replaceChildren(...content.filter((note): note is Node => Boolean(note)));

function drawRawHead(): void {
  setLabel(
    rawHint,
    isSimple()
      ? panel.typing
        ? 'Напечатайте находки в любом порядке и нажмите «Собрать на компьютере».'
        : 'Здесь появляется сказанное. Можно поправляться, порядок любой: после остановки протокол соберётся сам.'
      : 'Продиктуйте или введите находки. Если поле пустое, Quillora возьмёт ваш текст из разделов.',
  );
  clear.disabled = isAssembling();
  const field = ui.sections.querySelector<HTMLElement>('.rep-raw')!;
  Object.assign(field, { ariaLabel: T('Надиктовано'), contentEditable: isAssembling() ? 'false' : 'inherit' });
}

function offerCard(report: OpenReport, offer: string): Note[] {
  const text = markedOffer(report, conclusionIndex(report.sections), offer);
  return [
    el(
      'header',
      {},
      el('h4', {}, 'Черновик заключения'),
      boxButton('Вставить в заключение', () => insertImpression(offer), { disabled: !isAtRest() }),
    ),
    el('div', { className: 'rep-offer-text no-i18n', tabIndex: 0 }, ...text),
    el(
      'p',
      { className: 'quiet' },
      el('span', {}, 'Из ваших формулировок. Проверьте полноту и точность.'),
      ' ',
      report.asm!.unclear.length > 0 && el('span', {}, 'В черновик не вошли фразы без раздела.'),
    ),
  ];
}

const decisionButtons = (): Note[] => [
  boxButton('Принять в описание', () => takeDraft('accept'), {
    id: 'report-accept',
    className: 'button primary',
    title: 'Собранный текст становится текстом описания',
  }),
  boxButton('Вернуть как было', () => asmDone(false), {
    id: 'report-drop',
    title: 'Убрать собранный текст: описание останется как было, надиктованное сохранится',
  }),
];

export function drawBox(): void {
  const report = shownReport();
  const draft = report?.asm;
  if (box.querySelector('[aria-expanded="true"]')) closeReportMenu();
  const question = (report && asked.get(report)?.sentences) ?? [];
  fill(
    confirmLine,
    question.map((sentence) => el('span', {}, sentence, ' ')),
  );
  const home = draft ? ui.slots.belowText : ui.slots.aboveText;
  if (box.parentNode !== home) home.append(box);
  box.classList.toggle('reviewing', Boolean(draft));
  box.hidden = !report || !(isFree() || draft || report.voiceConflicts.length || report.raw.trim());
  ui.root.classList.toggle('collecting', !draft && !box.hidden);
  if (!report) return;
  const isFull = draft && !(isSimple() && draft.checked);
  const offer = isFull ? impressionOffer(report) : '';
  if (!draft) drawRawHead();
  fill(card, draft && offer ? offerCard(report, offer) : []);
  fill(notes, draft ? reviewNotes(report, offer, !isFull) : variantGroups(report));
  fill(decisions, isFull ? decisionButtons() : []);
}

export function startBox(): void {
  clear.addEventListener('click', () => {
    panel.shown!.voice = noVoice();
    change(panel.shown!, (report) => Object.assign(report, { raw: '' }));
  });
}
