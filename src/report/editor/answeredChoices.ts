/** Keeps the shown report's choices in line with what was said and what the study tells, until the doctor clicks one. */
import type { StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { asOneStep, type By } from '../document/changes.ts';
import { type Field, fieldsIn, setField } from '../document/fields.ts';
import { answerTo, areSides, saysAsMuch } from './choices.ts';
import { contrast } from './contrast.ts';
import { saysTheSame } from './handedOut.ts';
import { type Choice, isChoice, isPicked, textOf } from './markup.ts';
import { panelStudy } from './panelStudy.ts';
import { reportEvents } from './reportEvents.ts';
import { toldBy } from './sequences.ts';
import { panel, shownReport } from './state.ts';

/** The choice as it is answered by now; undefined where nothing changes. */
function answered(
  { value, behind }: Field<Choice>,
  said: readonly string[],
  study: StudyRecord,
  hasContrast: boolean,
): Choice | undefined {
  const { options, chosen } = value;
  // A single option stands only where the study bears it out, in the study's own words.
  const text = options.length > 1 ? undefined : toldBy(study, options[0]!, hasContrast);
  const answer = text === undefined ? answerTo(options, behind, said, study) : text ? 0 : -1;
  const told = text === options[0] ? undefined : text;
  // What was answered once stays: a draft that was taken in no longer holds the words that told it.
  const isKnown = answer < 0 || (answer === chosen && told === value.told);
  if (isKnown || saysAsMuch(options[chosen], options[answer]!)) return undefined;
  return { options, chosen: answer, auto: true, ...(told && { told }) };
}

export function answerChoices(by?: By, sidesAlone = false): void {
  const { shown } = panel;
  const study = panelStudy();
  if (!shown || !study || shown.key !== keyOfStudy(study)) return;
  const { raw, asm, sections } = shown.report;
  const choices = fieldsIn(shown, isChoice);
  const open = choices.filter(
    ({ value }) => !value.refused && !isPicked(value) && (!sidesAlone || areSides(value.options)),
  );
  if (!open.length) return;
  // What the doctor chose tells as much as words: the study's name with its contrast is kept as a choice alone.
  const picked = choices.flatMap(({ value }) =>
    isPicked(value) ? (value.told ?? value.options[value.chosen] ?? []) : [],
  );
  const own = sections.map((section) => (section.k === 'rec' ? '' : textOf(section.said)));
  const said = [...picked, raw, asm?.said ?? '', ...own];
  const hasContrast = contrast(said, study) === 'with';
  asOneStep(() => {
    for (const choice of open) {
      const now = answered(choice, said, study, hasContrast);
      if (now) setField(shown, choice.at, now, by);
    }
  });
}

export function startChoices(): void {
  reportEvents.on('changed', () => answerChoices());
  reportEvents.on('shown', () => {
    const report = shownReport();
    // One that was handed out is not answered otherwise only because it is opened again, unless the side was corrected.
    answerChoices('screen', Boolean(report?.handedOut && saysTheSame(report.sections, report.handedOut)));
  });
}
