/** Keeps the shown report's choices in line with what was said and what the study tells, until the doctor clicks one. */
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { answerTo } from './choices.ts';
import { contrast } from './contrast.ts';
import { reportEvents } from './extensions.ts';
import { saysTheSame } from './handedOut.ts';
import { optionOf, textOf } from './markup.ts';
import { panelStudy } from './panelStudy.ts';
import { collect, sectionView } from './sections.ts';
import { toldBy } from './sequences.ts';
import { panel, shownReport } from './state.ts';

/** By itself a choice may lie in the mark of what stays out of the report. */
export const textBehind = (choice: Element): string =>
  (choice.nextSibling ?? choice.closest('.rep-unsaid')?.nextSibling)?.textContent ?? '';

/** Text of the template that stands only where the study bears it out, in the study's own words. */
function tell(option: HTMLElement, text: string): boolean {
  if (!text || (option.classList.contains('on') && option.textContent === text)) return false;
  const written = optionOf(option);
  if (text !== written) option.dataset.tpl = written;
  else delete option.dataset.tpl;
  option.textContent = text;
  option.className = 'on auto';
  return true;
}

function answerChoices(): void {
  const { shown } = panel;
  const study = panelStudy();
  if (!shown || !study || shown.key !== keyOfStudy(study)) return;
  const { raw, asm, sections } = shown.report;
  const found = (selector: string) =>
    sections.flatMap((_, i) => [...(sectionView(i)?.tpl.querySelectorAll(selector) ?? [])]);
  const open = found('.rch:not([data-refused], :has(.on:not(.auto)))');
  if (!open.length) return;
  // What the doctor chose tells as much as words: the study's name with its contrast is kept as a choice alone.
  const chosen = found('.rch > .on:not(.auto)').map(({ textContent }) => textContent ?? '');
  const own = sections.map((section) => (section.k === 'rec' ? '' : textOf(section.said)));
  const said = [...chosen, raw, asm?.said ?? '', ...own];
  const hasContrast = contrast(said, study) === 'with';
  let hasChanged = false;
  for (const choice of open) {
    const options = [...choice.children] as HTMLElement[];
    if (options.length === 1) {
      hasChanged = tell(options[0]!, toldBy(study, optionOf(options[0]!), hasContrast)) || hasChanged;
      continue;
    }
    const names = options.map(({ textContent }) => textContent ?? '');
    const answer = options[answerTo(names, textBehind(choice), said, study)];
    // What was answered once stays: a draft that was taken in no longer holds the words that told it.
    if (!answer || answer.classList.contains('on')) continue;
    for (const option of options) option.className = option === answer ? 'on auto' : '';
    hasChanged = true;
  }
  if (hasChanged) collect();
}

export function startChoices(): void {
  reportEvents.on('changed', answerChoices);
  reportEvents.on('sectionsDrawn', () => {
    const report = shownReport();
    // One that was handed out is not answered otherwise only because it is opened again.
    if (!report?.handedOut || !saysTheSame(report.sections, report.handedOut)) answerChoices();
  });
}
