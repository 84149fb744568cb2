/** Keeps the shown report's choices in line with what was said and what the study tells, until the doctor clicks one. */
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { answerTo } from './choices.ts';
import { reportEvents } from './extensions.ts';
import { textOf } from './markup.ts';
import { panelStudy } from './panelStudy.ts';
import { collect, sectionView } from './sections.ts';
import { panel } from './state.ts';

/** By itself a choice may lie in the mark of what stays out of the report. */
export const textBehind = (choice: Element): string =>
  (choice.nextSibling ?? choice.closest('.rep-unsaid')?.nextSibling)?.textContent ?? '';

function answerChoices(): void {
  const { shown } = panel;
  const study = panelStudy();
  if (!shown || !study || shown.key !== keyOfStudy(study)) return;
  const { raw, asm, sections } = shown.report;
  const open = sections.flatMap((_, i) => [
    ...(sectionView(i)?.tpl.querySelectorAll('.rch:not(:has(.on:not(.auto)))') ?? []),
  ]);
  if (!open.length) return;
  const said = [raw, asm?.said ?? '', ...sections.map((section) => textOf(section.said))];
  let hasChanged = false;
  for (const choice of open) {
    const options = [...choice.children];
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
  for (const event of ['sectionsDrawn', 'changed'] as const) reportEvents.on(event, answerChoices);
}
