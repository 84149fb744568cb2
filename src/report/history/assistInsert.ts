/** The assistant's confirmed text becomes text of the report, and an entry of its history. */
import type { ReportSection } from '../../base/records/report.ts';
import { htmlOf, textOf } from '../editor/markup.ts';
import { changed } from '../editor/saving.ts';
import { renderSections, reveal, sectionFor, sectionView } from '../editor/sections.ts';
import { closed } from '../editor/sectionText.ts';
import { panel, shownReport } from '../editor/state.ts';
import { snapshot } from '../editor/undo.ts';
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
  snapshot();
  const sec = sectionFor(names);
  const target = report.sections[sec]!;
  if (text) {
    addText(target, text);
    const title = label ? `Текст помощника: ${label}` : 'Текст помощника';
    report.log.push({ k: 'text', at: Date.now(), sec, text, ins: text, title, ...(undecided && { concl: undecided }) });
  }

  // All that stands there by now was concluded on.
  if (conclusion) for (const entry of report.log) entry.concl = { text: '', rec: '' };
  for (const [kind, wording] of Object.entries({ concl: conclusion?.text, rec: conclusion?.rec })) {
    const section = report.sections.find(({ k }) => k === kind);
    if (!section || !wording || textOf(section.said).includes(wording)) continue;
    addText(section, wording);
    section.off = true;
  }
  panel.active = sec;
  renderSections();
  changed();
  reveal(sectionView()?.block);
  return target.t;
}
