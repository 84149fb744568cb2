/*
 * Runs dictated Russian text through the ready templates and checks where the words end up. One
 * test sends the same words through `plan` twice, with the pauses as noted and with random ones,
 * and compares the words section by section. The others ask `reportReader` directly, with sections
 * made plain by `sectionsOf`. A section is known by its index in the template, so that order has
 * to be kept throughout.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { random } from '../../../scripts/learning/random.mjs';
import type { ReportTemplate } from '../../base/records/report.ts';
import { plan } from '../drafting/local/plan.ts';
import templates from '../templates/templates.json';
import { reportReader } from './reportReader.ts';
import { plainOfTemplate } from './titles.ts';

const sectionsOf = (template: ReportTemplate) =>
  template.sections.map((section) => ({ ...section, x: plainOfTemplate(section.x) }));
const TEMPLATES = templates as ReportTemplate[];

const DICTATIONS = 800;
const PAUSES = 0.2;

/** The words of each section; numbers may be written in figures. */
function reportOf(template: ReportTemplate, said: string): Record<number, string> {
  const { items, unclear } = plan(sectionsOf(template), said);
  const texts: Record<number, string> = {};
  // Unclear texts gather under -1, so a remark that is placed in one reading and unclear in the
  // other counts as a difference.
  for (const { to, text } of [...items, ...unclear.map((one) => ({ to: -1, text: one }))]) {
    // A name that was said by itself may be the section's title.
    const isTold = (word: string) => template.sections[to]?.t.toLowerCase().includes(word);
    // Figures and short words drop out, and «ё» splits a word: «селезёнка» leaves only «селез».
    const words = (text.toLowerCase().match(/[а-я]{4,}/g) ?? []).filter((word) => !isTold(word));
    texts[to] = `${texts[to] ?? ''} ${words.join(' ')}`;
  }
  return texts;
}

test('the same words with other pauses mostly give the same report', () => {
  const draw = random(7);
  let template = TEMPLATES[0]!;
  const dictations = readFileSync('scripts/learning/dictations.txt', 'utf8')
    .split('\n')
    .flatMap((line) => {
      // A heading holds for the dictations below it, so the lines must be read in order.
      if (line.startsWith('# ')) template = TEMPLATES.find(({ id }) => id === line.slice(2).trim())!;
      return line.startsWith('[') ? [{ template, said: line.replace(/\[[^\]]+\]/g, ' ') }] : [];
    });
  const isAlike = () => {
    const one = dictations[Math.floor(draw() * dictations.length)]!;
    const words = one.said.replaceAll('/', ' ').trim().split(/\s+/);
    // A slash notes a pause in the file; here it is dropped, and each word draws its own.
    const anew = words.map((word) => (draw() < PAUSES ? `\n${word}` : ` ${word}`)).join('');
    const asSaid = one.said.replace(/\s*\/\s*/g, '\n').trim();
    return JSON.stringify(reportOf(one.template, asSaid)) === JSON.stringify(reportOf(one.template, anew.trim()));
  };
  const alike = Array.from({ length: DICTATIONS }, isAlike).filter(Boolean).length;
  // 712 of 800 is exactly 0.89 and fails, so at least 713 must be alike.
  expect(alike / DICTATIONS).toBeGreaterThan(0.89);
});

test('a short finding stays in the section that was named before it', () => {
  const findings = ['узел 12 мм', 'киста 8 мм', 'отёк', 'увеличено до 20 мм', 'жидкость слоем 8 мм'];
  const moved = TEMPLATES.flatMap((template) => {
    const sections = sectionsOf(template);
    const reader = reportReader(sections);
    return sections.flatMap(({ t, k }, at) =>
      k || ['Методика', 'Показания', 'Сравнение', 'Дополнительно'].includes(t)
        ? []
        : findings
            .filter((one) => reader.read(`${t}\n${one}`).some(({ to }) => to !== at))
            .map((one) => `${t}: ${one}`),
    );
  });
  // Comparing with an empty list makes a failure show which findings moved.
  expect(moved).toEqual([]);
});

test('a semicolon that was said stays between two clauses', () => {
  const { read } = reportReader(sectionsOf(TEMPLATES.find(({ id }) => id === 'брюшная-полость-норма')!));
  const said = 'в печени киста 12 мм;\nвены печени не расширены\nселезёнка увеличена;\nпочки обычные';
  // Both remarks on the liver share a section and become one text, while the semicolon before
  // «почки» vanishes at the change of section.
  expect(
    read(said)
      .map(({ text }) => text)
      .slice(0, 2),
  ).toEqual(['в печени киста 12 мм; вены печени не расширены', 'селезёнка увеличена']);
});
