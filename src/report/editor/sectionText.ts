/** What a report's sections say, for the finished text and for drafting. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { ReportParts, ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { withCapitals } from '../language/finishSentence.ts';
import { TITLES } from '../plainReport.ts';
import { isChoice, isMeasured, isPicked, isSlot, piecesOf, textOf, tidyText } from './markup.ts';
import type { OpenReport } from './openReport.ts';
import { isFilled } from './slot.ts';

const lines = (...texts: string[]) => texts.filter(Boolean).join('\n');

export const secPlain = ({ said, tpl, off }: ReportSection, forModel = false): string =>
  lines(textOf(said), off ? '' : textOf(tpl, forModel ? 'model' : 'plain'));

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
export const editedTemplate = (section: ReportSection, index: number, template?: ReportTemplate): boolean =>
  !section.off && differs(section, index, template);

/** `leaving` is the section without what its text may not say. */
export const enteredText = (
  section: ReportSection,
  index: number,
  template?: ReportTemplate,
  leaving: ReportSection = section,
): string => lines(textOf(section.said), editedTemplate(section, index, template) ? textOf(leaving.tpl) : '');

/** Starting anew would lose something of the doctor's. */
export const hasWork = ({ asm, sections }: OpenReport, template?: ReportTemplate): boolean =>
  asm !== null ||
  sections.some(
    (section, i) => textOf(section.said) || differs(section, i, template) || piecesOf(section.tpl).some(isMeasured),
  );

/** What the template still says by itself: example numbers and choices that nobody made. */
export function leftovers(sections: readonly ReportSection[]): { numbers: number; choices: number } {
  const pieces = sections.flatMap(({ tpl, off }) => (off ? [] : piecesOf(tpl)));
  return {
    numbers: pieces.filter((piece) => isSlot(piece) && !isFilled(piece)).length,
    choices: pieces.filter((piece) => isChoice(piece) && piece.chosen < 0).length,
  };
}

/** What the doctor has confirmed in the assistant. Conclusion and recommendations take the place of the template's. */
export interface ConfirmedContent {
  section: number;
  text: string;
  concl?: string;
  rec?: string;
}

/** With a closing mark. */
export const closed = (text: string) => (/[^.!?:;,]$/.test(text) ? `${text}.` : text);

export function finishedParts(
  sections: readonly ReportSection[],
  head: string,
  confirmed?: ConfirmedContent,
): ReportParts {
  const parts: ReportParts = { head: head.trim(), desc: [], concl: '', rec: '' };
  sections.forEach(({ t, k, said, tpl, off }, i) => {
    const standing = (k && confirmed?.[k]) || (off ? '' : textOf(tpl));
    const pieces = [withCapitals(closed(textOf(said))), i === confirmed?.section ? confirmed.text : '', standing];
    // Which study it is stands before how it was made.
    if (t === TITLES.method) pieces.reverse();
    const text = pieces.filter(Boolean).join(' ').replaceAll('\n ', '\n');
    if (!text) return;
    if (k) parts[k] = text;
    else parts.desc.push({ t: t === TITLES.method || t === TITLES.description ? '' : t, text });
  });
  return parts;
}
