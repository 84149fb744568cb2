/** A section of a report as the ready text of a template. */
import type { ReportSection, TemplateText } from '../../base/records/report.ts';
import { withoutPerson } from '../editor/foreignText.ts';
import { textOf } from '../editor/markup.ts';
import { PREAMBLE } from '../editor/openReport.ts';
import type { TemplateSentence } from '../editor/readyText.ts';
import { closed } from '../editor/sectionText.ts';
import { sentencesOf } from '../language/forms.ts';
import { TITLES } from '../plainReport.ts';
import { mark } from './markText.ts';

/** «По сравнению с МРТ от 12.03.2023» holds for one patient. */
const DATE = /(?<!\d)\d{1,2}[./]\d{1,2}[./]\d{2,4}(?!\d)/;
const withoutDated = (text: string): string =>
  text
    .split('\n')
    .map((line) =>
      sentencesOf(line)
        .filter((sentence) => !DATE.test(sentence))
        .join(' '),
    )
    .filter(Boolean)
    .join('\n');

/**
 * What the doctor said, its sizes as examples, and the template's `sentences` that still hold beside it. `patient` is what the
 * study's files call the patient.
 */
export function sectionTemplate(section: ReportSection, sentences: TemplateSentence[], patient = ''): TemplateText {
  const said = mark(withoutDated(withoutPerson(textOf(section.said), patient).text));
  const standing = sentences.flatMap(({ struck, notation }) => (struck ? [] : [notation]));
  // Complaints and earlier studies are the patient's own.
  const isHistory = PREAMBLE.includes(section.t) && section.t !== TITLES.method;
  if (isHistory || (!said && standing.length === sentences.length)) return textOf(section.tpl, 'notation');
  return [...(said ? [closed(said)] : []), ...standing].join(' ');
}
