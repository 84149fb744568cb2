/** A section of a report as the ready text of a template. */
import type { ReportSection, TemplateText } from '../../base/records/report.ts';
import { withoutPerson } from '../editor/foreignText.ts';
import { textOf } from '../editor/markup.ts';
import { PREAMBLE } from '../editor/openReport.ts';
import type { TemplateSentence } from '../editor/readyText.ts';
import { closed } from '../editor/sectionText.ts';
import { TITLES } from '../plainReport.ts';
import { mark } from './markText.ts';

/**
 * What the doctor said, its sizes as examples, and the template's `sentences` that still hold beside it. `patient` is what the
 * study's files call the patient.
 */
export function sectionTemplate(section: ReportSection, sentences: TemplateSentence[], patient = ''): TemplateText {
  const said = mark(withoutPerson(textOf(section.said), patient).text);
  // Complaints and earlier studies are the patient's own.
  const isHistory = PREAMBLE.includes(section.t) && section.t !== TITLES.method;
  if (!said || isHistory) return textOf(section.tpl, 'notation');
  const standing = sentences.flatMap(({ struck, notation }) => (struck ? [] : [notation]));
  return [closed(said), ...standing].join(' ');
}
