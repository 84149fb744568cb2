/** The assistant's confirmed text becomes text of the report, and an entry of its history. */
import type { ReportSection } from '../../base/records/report.ts';
import type { MeasuredSize } from '../assistant/column/measuredSize.ts';
import { change } from '../document/changes.ts';
import { standing } from '../document/keptNumbers.ts';
import { exactText, htmlOf, type Piece, textOf } from '../editor/markup.ts';
import { sectionFor, setActive } from '../editor/sections.ts';
import { closed } from '../editor/sectionText.ts';
import { panel, shownReport } from '../editor/state.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';

/** Where the same number stands twice, one of them may be another's. */
function withSize(text: string, size: MeasuredSize | undefined): Piece[] {
  const [before, behind, ...more] = size ? text.split(standing(size.written)) : [text];
  return behind === undefined || more.length ? [text] : [before!, size!.slot, behind];
}

function addText(section: ReportSection, text: readonly Piece[]): void {
  const said = textOf(section.said);
  const lead = said ? [`${closed(said).slice(said.length)}\n`] : [];
  // A program's result ends its line.
  section.said = section.said.replace(/(?:<br>)+$/, '') + htmlOf([...lead, ...text]);
}

/** Into the first of `names` that the report has. Gives that section's title; nothing when the doctor was told why not. */
export function assistInsert(
  names: readonly string[],
  text: string,
  conclusion?: { text: string; rec?: string } | null,
  label = '',
  own?: { text: string; rec: string },
  size?: MeasuredSize,
): string | undefined {
  const report = shownReport();
  if (!report?.sections.length || report.asm) {
    tell(report?.asm ? DRAFT_FIRST : 'Сначала выберите шаблон описания');
    return undefined;
  }
  const sec = sectionFor(names);
  const title = label ? `Текст помощника: ${label}` : 'Текст помощника';
  change(panel.shown!, (changed) => {
    if (text) {
      const pieces = withSize(text, size);
      addText(changed.sections[sec]!, pieces);
      const entry = { k: 'text' as const, at: Date.now(), sec, text, ins: exactText(pieces), title };
      changed.log.push({
        ...entry,
        ...(own && { concl: { ...own, text: exactText(withSize(own.text, size)) } }),
      });
    }
    // All that stands there by now was concluded on.
    if (conclusion)
      changed.log = changed.log.map((entry) => ({
        ...entry,
        concl: { text: '', rec: '', ...entry.concl, decided: true },
      }));
    for (const [kind, wording] of Object.entries({ concl: conclusion?.text, rec: conclusion?.rec })) {
      const section = changed.sections.find(({ k }) => k === kind);
      if (!section || !wording || textOf(section.said).includes(wording)) continue;
      addText(section, withSize(wording, size));
      section.off = true;
    }
  });
  // What is said next may be of another organ.
  setActive(sec, { quiet: true, chosen: false });
  return report.sections[sec]!.t;
}
