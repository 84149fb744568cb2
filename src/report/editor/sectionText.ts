/** What a report's sections say, for the finished text and for drafting. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type {
  DraftSection,
  ReportParts,
  ReportSection,
  ReportTemplate,
  SectionHeading,
} from '../../base/records/report.ts';
import { withCapitals } from '../language/finishSentence.ts';
import { saysNormal } from '../placing/normal.ts';
import type { KnownSection } from '../placing/reportSubjects.ts';
import { TITLES } from '../plainReport.ts';
import { isMeasured, isPicked, piecesOf, textOf, tidyText } from './markup.ts';
import type { OpenReport, OpenSection } from './openReport.ts';

export const lines = (...texts: (string | undefined)[]): string => texts.filter((text) => text?.trim()).join('\n');

/** What the template says in a section of this title; undefined where it has none. */
export const stockOf = ({ t }: SectionHeading, template?: Pick<ReportTemplate, 'sections'>): string | undefined =>
  template?.sections.find((section) => section.t === t)?.x;

/** As dictation is read for them: their ready text tells what they speak of, also when the doctor has taken it out. */
export const knownSections = (
  sections: readonly ReportSection[],
  template?: ReportTemplate,
): (DraftSection & KnownSection)[] =>
  sections.map((section) => {
    const ready = textOf(section.tpl);
    return { ...section, x: ready || (stockOf(section, template) ?? ''), own: false, off: section.off || !ready };
  });

/** A draft stands in place of the ready text, too. */
const hasReadyText = ({ off, before }: OpenSection): boolean => !off && !before;

export const secPlain = (section: OpenSection, forModel = false): string =>
  lines(textOf(section.said), hasReadyText(section) ? textOf(section.tpl, forModel ? 'model' : 'plain') : '');

/** Asked of every section with each key. */
const writtenIn = memoizeByText(tidyText);

/**
 * Something was chosen or typed in the template part, be it switched off or not. A measured number alone makes none of its
 * sentences the doctor's own.
 */
function differs(section: ReportSection, index: number, template: ReportTemplate | undefined): boolean {
  const written = textOf(section.tpl, 'notation');
  if (!written) return false;
  const inPlace = template?.sections[index];
  const source = [inPlace, ...(template?.sections ?? [])].find((one) => one?.t === section.t) ?? inPlace;
  return piecesOf(section.tpl).some(isPicked) || written !== writtenIn(source?.x ?? '');
}

/** The template part counts as the doctor's own text. */
export const editedTemplate = (section: OpenSection, index: number, template?: ReportTemplate): boolean =>
  hasReadyText(section) && differs(section, index, template);

/** `ready` gives what may stay of the template part. */
export const enteredText = (
  section: OpenSection,
  index: number,
  template: ReportTemplate | undefined,
  ready: () => string,
): string => lines(textOf(section.said), editedTemplate(section, index, template) ? ready() : '');

/** Starting anew would lose something of the doctor's. */
export const hasWork = ({ asm, live, sections }: OpenReport, template?: ReportTemplate): boolean =>
  asm !== null ||
  live !== null ||
  sections.some(
    (section, i) => textOf(section.said) || differs(section, i, template) || piecesOf(section.tpl).some(isMeasured),
  );

/** What the doctor has confirmed in the assistant. Conclusion and recommendations take the place of the template's. */
export interface ConfirmedContent {
  section: number;
  text: string;
  concl?: string;
  rec?: string;
}

/** With a closing mark. */
export const closed = (text: string) => (/[^.!?:;,]$/.test(text) ? `${text}.` : text);

/** `ready` has what leaves of each section's ready text. */
export function finishedParts(
  sections: readonly ReportSection[],
  ready: readonly string[],
  head: string,
  confirmed?: ConfirmedContent,
): ReportParts {
  const parts: ReportParts = { head: head.trim(), desc: [], concl: '', rec: '' };
  sections.forEach(({ t, k, said }, i) => {
    const standing = (k && confirmed?.[k]) || ready[i];
    const own = [withCapitals(closed(textOf(said))), i === confirmed?.section ? confirmed.text : ''];
    // The brain stem stands before what is normal beside it, and which study it is before how it was made.
    const isReadyFirst = !k && (t === TITLES.method || saysNormal(own.join(' ')));
    const pieces = isReadyFirst ? [standing, ...own] : [...own, standing];
    const text = pieces.filter(Boolean).join(' ').replaceAll('\n ', '\n');
    if (!text) return;
    // Behind «Показания: …» the findings would read as if they went on with it.
    const isPlain = t === TITLES.method || (t === TITLES.description && !parts.desc.some((before) => before.t));
    if (k) parts[k] = text;
    else parts.desc.push({ t: isPlain ? '' : t, text });
  });
  return parts;
}
