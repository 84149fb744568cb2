// npm run examples: learns from all but a part of the examples, asks about these, and lists what goes wrong.
import { readFileSync } from 'node:fs';
import { reportCode } from './learning/code.mjs';
import { learned, learnPart } from './learning/learned.mjs';
import { dictations, examples } from './learning/material.mjs';

const PARTS = 5;
const TEMPLATES = JSON.parse(readFileSync('src/report/templates/templates.json', 'utf8'));

/** A phrase stays in its part whatever others are added, and under whatever titles it stands. */
const partOf = (phrase) => [...phrase].reduce((sum, letter) => (31 * sum + letter.charCodeAt(0)) % 65521, 0) % PARTS;

const all = examples();
const titlesOf = (text) => all.filter((one) => one.text === text).map(({ title }) => title);
const wrong = { section: [], quality: [] };
let asked = 0;

for (let part = 0; part < PARTS; part++) {
  const isAsked = ({ text, isNormal }) => isNormal !== undefined && partOf(text) === part;
  const { reportReader, saysNormal, titleKey } = await reportCode(
    `export { reportReader } from './placing/reportReader.ts';
     export { saysNormal } from './placing/normal.ts';
     export { titleKey } from './placing/titles.ts';`,
    await learned((what) =>
      learnPart(
        what,
        all.filter((one) => !isAsked(one)),
        dictations(),
      ),
    ),
  );
  const reports = TEMPLATES.map(({ sections }) => ({
    titles: sections.map(({ t }) => titleKey(t)),
    reader: reportReader(sections),
  }));
  for (const { title, text, isNormal } of all.filter(isAsked)) {
    // A phrase under two titles is asked for where the other one is missing.
    const others = titlesOf(text).filter((other) => other !== title);
    const report = reports.find(
      ({ titles }) => titles.includes(title) && !others.some((other) => titles.includes(other)),
    );
    if (!report) continue;
    asked++;
    const [best] = report.reader.suits(text, { to: -1, segment: report.reader.segments.find(Boolean) });
    const went = report.titles[best.to] ?? 'nowhere';
    if (went !== title) wrong.section.push(`${title} → ${went}: ${text}`);
    if (saysNormal(text) !== isNormal) wrong.quality.push(`${isNormal ? 'normal' : 'a finding'}: ${text}`);
  }
}
for (const list of Object.values(wrong)) console.log(`${list.sort().join('\n')}\n`);
const share = (list) => (100 * (1 - list.length / asked)).toFixed(1);
console.log(`Of ${asked} examples ${share(wrong.section)} in 100 find their own section,`);
console.log(`and ${share(wrong.quality)} in 100 are known as a finding or as normal.`);
