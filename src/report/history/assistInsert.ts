/** The assistant's confirmed text becomes text of the report, and an entry of its history. */
import type { ReportSection } from '../../base/records/report.ts';
import { change } from '../document/changes.ts';
import { htmlOf, textOf } from '../editor/markup.ts';
import { sectionFor, setActive } from '../editor/sections.ts';
import { closed } from '../editor/sectionText.ts';
import { panel, shownReport } from '../editor/state.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';

function addText(section: ReportSection, text: string): void {
  const said = textOf(section.said);
  section.said = said ? section.said + htmlOf([`${closed(said).slice(said.length)}\n${text}`]) : htmlOf([text]);
  if (section.k === 'concl') Object.assign(section, { impressionInput: undefined, impressionEdited: undefined });
}

/** Into the first of `names` that the report has. Gives that section's title; nothing when the doctor was told why not. */
export function assistInsert(
  names: readonly string[],
  text: string,
  conclusion?: { text: string; rec?: string } | null,
  label = '',
  undecided?: { text: string; rec: string },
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
      addText(changed.sections[sec]!, text);
      const entry = { k: 'text' as const, at: Date.now(), sec, text, ins: text, title };
      changed.log.push({ ...entry, ...(undecided && { concl: undecided }) });
    }
    // All that stands there by now was concluded on.
    if (conclusion) changed.log = changed.log.map((entry) => ({ ...entry, concl: { text: '', rec: '' } }));
    for (const [kind, wording] of Object.entries({ concl: conclusion?.text, rec: conclusion?.rec })) {
      const section = changed.sections.find(({ k }) => k === kind);
      if (!section || !wording || textOf(section.said).includes(wording)) continue;
      addText(section, wording);
      section.off = true;
    }
  });
  setActive(sec, { quiet: true });
  return report.sections[sec]!.t;
}
