/** What the program has read of reports: its examples, and the ready text of all templates. */
import type { ReportTemplate } from '../../base/records/report.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { sentencesOf } from '../language/forms.ts';
import { isSegmentTitle } from '../language/segments.ts';
import templates from '../templates/templates.json';
import { withNegations } from './normal.ts';
import normal from './normal-examples.json';
import { Norms } from './norms.ts';
import { Examples, groupsOf } from './resemblance.ts';
import findings from './routing-examples.json';
import { Subjects } from './subjects.ts';

/** All segments of the spine are described alike; the level tells which one is meant. */
export const SEGMENT = /* no-i18n */ 'Сегмент';
export const titleKey = (title: string): string => (isSegmentTitle(title) ? SEGMENT : title);

/** Without its numbers and choices. */
export const plainOfTemplate = (text: string): string => text.replace(/⟦[^⟧]*⟧|⟨[^⟩]*⟩/g, ' ');

export interface Knowledge {
  examples: Examples;
  subjects: Subjects;
  /** What is said of structures, under `FINDING` and `NORMAL`. */
  qualities: Examples;
  norms: Norms;
}

export const FINDING = 'finding';
export const NORMAL = 'normal';

function* readAll({ examples, subjects, qualities, norms }: Knowledge): Generator<void> {
  const banks = { [FINDING]: findings, [NORMAL]: normal };
  for (const [quality, bank] of Object.entries(banks))
    for (const [title, phrases] of Object.entries<string[]>(bank))
      for (const phrase of phrases) {
        const groups = groupsOf(phrase);
        examples.add(titleKey(title), groups);
        qualities.add(quality, withNegations(groups, phrase));
        subjects.learn(phrase, quality === NORMAL);
        if (quality === NORMAL) norms.learn(phrase);
        yield;
      }
  const known = new Set<string>();
  for (const { sections } of templates as ReportTemplate[])
    for (const { t, k, x } of sections)
      for (const sentence of k ? [] : sentencesOf(plainOfTemplate(x))) {
        const text = `${t}: ${sentence}`;
        if (known.has(text)) continue;
        known.add(text);
        examples.add(titleKey(t), groupsOf(text));
        yield;
      }
  examples.close();
  qualities.close();
}

let known: Knowledge | undefined;
let reading: { into: Knowledge; rest: Generator<void> } | undefined;

function start() {
  const into = { examples: new Examples(), subjects: new Subjects(), qualities: new Examples(), norms: new Norms() };
  reading ??= { into, rest: readAll(into) };
  return reading;
}

/** Until then the first question about a remark would hold the window. */
export const areExamplesRead = (): boolean => known !== undefined;

/** Reads them between frames, so that the first phrase need not wait. */
export async function readExamples(): Promise<void> {
  const pause = timeSlicer();
  while (!known) {
    const { into, rest } = start();
    if (rest.next().done) known = into;
    else await pause();
  }
}

export function knowledge(): Knowledge {
  if (known) return known;
  const { into, rest } = start();
  while (!rest.next().done);
  known = into;
  return into;
}
