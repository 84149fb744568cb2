// What the report learns from: marked dictations, examples of single remarks, and the ready text of the templates.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { READING, REPORT, reportCode } from './code.mjs';

const read = (path) => readFileSync(`${REPORT}${path}`, 'utf8');

const { sentencesOf, plainOfTemplate, titleKey, ...features } = await reportCode(READING);
export const { asWritten } = features;
export const { gapFeatures, groupsOf, LONGEST, PLACES, pairOf, placeOf, qualityFeatures, tokensOf } = features;
export const { shapedWord, shapeOf } = features;
export const { holdFeatures, REPORTING_VERB } = features;
export const { isAdjective, isOblique, isPredicate, isPreposition } = features;

const TEMPLATES = JSON.parse(read('templates/templates.json'));

/** «Правый сустав» and «Левый сустав», of which a healthy patient's report says the same, are spoken of alike. */
function hasMirroredSections({ sections }) {
  const [right, left] = ['Правый ', 'Левый '].map((side) => sections.find(({ t }) => t.startsWith(side)));
  return right !== undefined && right.x === left?.x;
}
const SIDES = { прав: 'лев', лев: 'прав', Прав: 'Лев', Лев: 'Прав' };
const mirrored = (text) => text.replace(/прав(?!ил)|лев|Прав|Лев/g, (side) => SIDES[side]);

export const templates = TEMPLATES.map((template) => ({
  id: template.id,
  sections: template.sections.map((section) => ({ ...section, x: plainOfTemplate(section.x) })),
  titles: [...new Set(template.sections.filter(({ k }) => !k).map(({ t }) => titleKey(t)))],
  isMirrored: hasMirroredSections(template),
}));

/** Remarks that stand for themselves, each under its title. */
export function examples() {
  const banks = ['routing', 'normal'].flatMap((name) =>
    Object.entries(JSON.parse(read(`placing/${name}-examples.json`))).flatMap(([title, phrases]) =>
      phrases.map((text) => ({
        title: titleKey(title),
        text,
        isNormal: title === 'Область исследования' ? undefined : name === 'normal',
      })),
    ),
  );
  const ready = TEMPLATES.flatMap(({ sections }) =>
    sections.flatMap(({ t, k, x }) =>
      k ? [] : sentencesOf(plainOfTemplate(x)).map((sentence) => ({ title: titleKey(t), text: `${t}: ${sentence}` })),
    ),
  );
  const names = TEMPLATES.flatMap(({ sections }) =>
    sections.flatMap(({ t, k, aliases = [] }) => (k ? [] : aliases.map((text) => ({ title: titleKey(t), text })))),
  );
  return [...banks, ...new Map([...ready, ...names].map((one) => [one.title + one.text, one])).values()];
}

const HERE = fileURLToPath(new URL('.', import.meta.url));
/** Short remarks as they are dictated, and whole reports in the sentences of signed ones. */
const MARKED = [
  'dictations.txt',
  ...readdirSync(`${HERE}reports`)
    .sort()
    .map((name) => `reports/${name}`),
];

/** It speaks of any section. */
export const CONCLUSION = 'Заключение';
export const ADVICE = 'Рекомендации';

/** It begins a conclusion, and isn't part of it. */
const HEADING = /^заключение[.,;?]*\s*/;
/** What an editor marked, as a report may have it: «{так} печень обычная; контуры ровные?». */
const withoutMarks = (breath) =>
  breath
    .replace(HEADING, '')
    .replace(/\{[^}]*\}\s*/g, '')
    .replace(/\?(?=\s|$)/g, '')
    .replace(/;(?=\s|$)/g, ',');

/**
 * «[Печень] печень увеличена / до 17 см [Почки=] …»: remarks with the titles that they suit, and the breaths in them. Behind a
 * title «=» marks what is normal; not all dictations tell that, then `isNormal` is undefined. Before a title «+» marks what makes
 * sense only right behind the remark before it, though that has another title.
 */
function remarksIn(line, write, isEdited) {
  const tellsNormal = line.includes('=]');
  // Nothing marks what a conclusion tells, and advice is neither.
  const isNormal = (titles) =>
    tellsNormal && ![CONCLUSION, ADVICE].includes(titles) ? titles.includes('=') : undefined;
  let afterBreath = true;
  return Array.from(line.matchAll(/\[([^\]]+)\]([^[]*)/g), ([, titles, said]) => {
    const named = titles.replace(/[=+]/g, '').split('|');
    const all = said.split('/').map((breath) => breath.trim());
    const remark = {
      titles: named.map(titleKey),
      named,
      breaths: all.map((breath) => write(isEdited ? withoutMarks(breath) : breath)).filter(Boolean),
      ...(isEdited && { marked: all.map((breath) => breath.replace(HEADING, '')).filter(Boolean) }),
      afterBreath,
      isNormal: isNormal(titles),
      reliesOnLast: titles.includes('+'),
    };
    afterBreath = /\/\s*$/.test(said);
    return remark;
  });
}

/** Short colloquial speech is rare among the reports, and common among doctors: it counts so many times. */
const SPOKEN = 3;

/** One in so many shows how well the others taught. */
const ONE_IN = 20;

function* linesIn(file) {
  let template;
  let count = 0;
  for (const line of readFileSync(`${HERE}${file}`, 'utf8').split('\n')) {
    if (line.startsWith('# ')) template = templates.find(({ id }) => id === line.slice(2).trim());
    if (line.startsWith('[')) yield { line, template, isHeldBack: ++count % ONE_IN === 0 };
  }
}

const dictationsIn = (areHeldBack, write) =>
  MARKED.flatMap((file) =>
    Array.from(linesIn(file)).flatMap(({ line, template, isHeldBack }) => {
      if (isHeldBack !== areHeldBack) return [];
      const lines = template.isMirrored ? [line, mirrored(line)] : [line];
      const isReport = file.startsWith('reports/');
      const isEdited = file.includes('edited');
      const isSpoken = isEdited || file.includes('spoken');
      const read = lines.map((one) => ({
        ...{ template, isReport, isSpoken, isEdited },
        remarks: remarksIn(one, write, isEdited),
      }));
      const times = isSpoken && !areHeldBack ? SPOKEN : 1;
      return Array.from({ length: times }, () => read).flat();
    }),
  );

/** `write` gives each breath as reports have it. */
export const dictations = (write = asWritten) => dictationsIn(false, write);
/** Nothing is learned from these. */
export const heldBack = () => dictationsIn(true, asWritten);

/**
 * More dictations with the marks of an editor. Only the networks learn from these: the others would take too long. Those in `careful-*.txt`
 * show best where a remark stays with the one before.
 */
export const dictated = () =>
  readdirSync(`${HERE}dictated`)
    .sort()
    .flatMap((file) =>
      Array.from(linesIn(`dictated/${file}`)).flatMap(({ line, template }) =>
        (template.isMirrored ? [line, mirrored(line)] : [line]).map((one) => ({
          ...{ template, isReport: true, isSpoken: true, isEdited: true, isCareful: file.startsWith('careful') },
          remarks: remarksIn(one, asWritten, true),
        })),
      ),
    );
