import type { ReportTemplate } from '../../base/records/report.ts';
import { isChoice, isSlot, piecesOfTemplate } from '../editor/markup.ts';
import { sectionIndex } from '../editor/phrases.ts';

/** How the template words the first of the named sections that has a text, as a sample of the doctor's style. */
export function sampleText(template: ReportTemplate | undefined, names: readonly string[]): string {
  const sections = template?.sections ?? [];
  const text = names.map((name) => sections[sectionIndex(sections, name)]?.x).find(Boolean) ?? '';
  return piecesOfTemplate(text)
    .map((piece) =>
      typeof piece === 'string' ? piece : isSlot(piece) ? piece.tpl : isChoice(piece) ? piece.options[0] : piece.text,
    )
    .join('');
}
