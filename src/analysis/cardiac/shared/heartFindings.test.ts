// @vitest-environment jsdom
// no-i18n-file
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../../base/records/report.ts';
import { openDocument } from '../../../report/document/changes.ts';
import { newReport } from '../../../report/editor/openReport.ts';
import { judgeTemplate } from '../../../report/editor/readyText.ts';
import { addResult } from '../../../report/editor/results.ts';
import templates from '../../../report/templates/templates.json';
import { HEART_FINDINGS } from './heartFindings.ts';

const template = (templates as ReportTemplate[]).find(({ id }) => id === 'сердце-норма')!;
/** As for a study with a cine. */
const sections = template.sections.map((section) => ({ ...section, x: section.x.replace(/⟨([^|⟩]*)⟩/g, '$1') }));
/**
 * A copy, so the imported templates stay as they are. The report is built from it and judged
 * against it, so both sides hold the same unwrapped text.
 */
const normal = { ...template, sections };

// The second column is part of a template sentence that the finding contradicts: 'Не расширен',
// for example, contains the stem 'расширен' from the denials of `leftLarge`.
test.each([
  ['leftWeak', 'Общая сократимость сохранена'],
  ['leftUnjudged', 'Общая сократимость сохранена'],
  ['rightUnjudged', 'Сократимость сохранена'],
  ['leftLarge', 'Не расширен'],
  ['enhancementUnjudged', 'не выявлено'],
] as const)('the ready text of a normal heart gives way to %s', (finding, denied) => {
  const held = openDocument('1', '1', newReport(normal));
  // Enhancement belongs with the myocardium, the other findings with the numbers. A renamed
  // section title would give −1 here.
  const at = normal.sections.findIndex(
    ({ t }) => t === (finding === 'enhancementUnjudged' ? 'Миокард' : 'Количественные показатели'),
  );
  addResult(held, { source: 'heart', text: 'ЛЖ: КДО 100 мл.', finds: [HEART_FINDINGS[finding]] }, at);
  const struck = judgeTemplate(held.report, normal)
    .flat()
    .filter((sentence) => sentence.struck);
  // Other sentences may be struck too; the test only asks that the denied one is among them.
  expect(struck.map(({ notation }) => notation).join()).toContain(denied);
});
