// How well the program reads the dictations that it has not learned from.
import { aligned } from './aligned.mjs';
import { clausesIn, saysSomething } from './learned.mjs';
import { COMMA, markedHeldBack, NONE, STOP } from './marked.mjs';
import { CONCLUSION, heldBack, templates, tokensOf } from './material.mjs';
import { hashOf, random } from './random.mjs';

/** What reads reports. */
export const READER = `
  export { plan } from './drafting/local/plan.ts';
  export { saysNormal } from './placing/normal.ts';
`;

/** How often a doctor draws breath behind a sentence, and before any other word. */
const PAUSES = { between: 0.75, within: 0.05 };

/** The ready text says it already: it may stand anywhere, or be left out. */
const ANYWHERE = ['Исследование', 'Область исследования'];

/** A written sentence as a recogniser gives it. */
const aloud = (text) =>
  text
    .toLowerCase()
    .replaceAll(' × ', ' на ')
    .replace(/[.,;:!?](?!\d)|[()«»]|\s[–—-](?=\s)/g, '');

/** One breath a line. Signed reports are spoken with pauses that chance sets. */
function dictated({ remarks, isReport, isSpoken, announces = true }) {
  const hasBreaths = isSpoken || !isReport;
  const draw = random(hashOf(remarks.map(({ breaths }) => breaths).join(' ')));
  const conclusion = remarks.findIndex(({ titles }) => titles.includes(CONCLUSION));
  return remarks
    .map(({ breaths, afterBreath }, i) => {
      const said = hasBreaths
        ? breaths.map(aloud).join('\n')
        : aloud(breaths.join(' ')).replace(/ /g, () => (draw() < PAUSES.within ? '\n' : ' '));
      const pauses = hasBreaths ? afterBreath : draw() < PAUSES.between;
      return `${pauses || i === conclusion ? '\n' : ' '}${announces && i === conclusion ? 'заключение ' : ''}${said}`;
    })
    .join('')
    .trim();
}

/** With the ready text taken out, so that the report says itself what is only normal. */
const planned = ({ sections }, said, { plan }) =>
  plan(
    sections.map((section) => ({ ...section, off: true })),
    said,
  );

/** The words of the report that the program makes, each with its section and its sentence. */
function written(template, said, program) {
  const { sections } = template;
  const { items, unclear } = planned(template, said, program);
  const sentences = [
    ...items.flatMap(({ to, text }) => text.split('\n').map((line) => ({ title: sections[to].t, line }))),
    ...unclear.map((line) => ({ line })),
  ];
  return sentences.flatMap(({ title, line }, sentence) =>
    clausesIn(line).map(({ word }) => ({ word, title, sentence })),
  );
}

/** The words of the marked remarks, each with the titles that suit it. */
function marked(remarks) {
  let suited = [];
  return remarks.flatMap(({ breaths, named, reliesOnLast }, remark) => {
    // What makes sense only behind the last remark stands there.
    if (!reliesOnLast || !remark) suited = named;
    return clausesIn(breaths.join(' ')).map(({ word, isClause }) => ({ word, isClause, remark, suited }));
  });
}

/** A sentence ends with its remark or with a clause of it, and holds several remarks only if they speak of the same. */
const isCutRightly = (word, last) =>
  word.remark === last?.remark
    ? word.sentence === last.sentence || word.isClause
    : word.sentence !== last?.sentence || word.suited.some((title) => last.suited.includes(title));

/** For each remark whether it stands in its section, whether as a sentence, and whether it is rightly told normal or not. */
function judged(dictation, program) {
  const { template, remarks } = dictation;
  const report = written(template, dictated(dictation), program);
  const said = marked(remarks);
  const places = aligned(...[said, report].map((words) => words.map(({ word }) => word)));
  const found = said.flatMap((word, i) => (places[i] < 0 ? [] : [{ ...word, ...report[places[i]] }]));
  const cutRightly = new Set(found.filter((word, i) => isCutRightly(word, found[i - 1])));
  return remarks.map(({ breaths, titles, isNormal }, remark) => {
    const own = found.filter((word) => word.remark === remark);
    const holds = (isRight) =>
      titles.some((title) => ANYWHERE.includes(title)) || (own.length > 0 && own.every(isRight));
    const text = breaths.join(' ');
    return {
      section: holds(({ title, suited }) => suited.includes(title)),
      sentence: holds((word) => cutRightly.has(word)),
      ...(isNormal !== undefined && saysSomething(text) && { normal: program.saysNormal(text) === isNormal }),
    };
  });
}

const kindOf = ({ isReport, isSpoken, isEdited }) =>
  isEdited ? 'edited' : isSpoken ? 'spoken' : isReport ? 'reports' : 'dictations';

/** What is concluded where nobody says «заключение». */
const concluded = (one, program) =>
  judged({ ...one, announces: false }, program)
    .filter((_, i) => one.remarks[i].titles.includes(CONCLUSION))
    .map((answers) => ({ kind: 'conclusions', ...answers }));

const KINDS = ['reports', 'spoken', 'edited', 'conclusions', 'dictations'];
/** How the program reads each remark held back, or those of one share of the dictations. */
export const readBy = (program, share = 0, shares = 1) =>
  heldBack()
    .filter((_, i) => i % shares === share)
    .flatMap((one) => [
      ...judged(one, program).map((answers) => ({ kind: kindOf(one), ...answers })),
      ...(one.isSpoken ? concluded(one, program) : []),
    ]);

/** Percent of the remarks in which the program is right. */
export function figuresOf(read) {
  const figuresFor = (kind) => {
    const remarks = read.filter((one) => one.kind === kind);
    const shareOf = (question) => {
      const answers = remarks.flatMap((one) => one[question] ?? []);
      return Number(((100 * answers.filter(Boolean).length) / answers.length).toFixed(2));
    };
    return {
      remarks: remarks.length,
      section: shareOf('section'),
      sentence: shareOf('sentence'),
      normal: shareOf('normal'),
    };
  };
  return Object.fromEntries(KINDS.map((kind) => [kind, figuresFor(kind)]));
}

/** The mark that a report has between two words that were said one after the other, if both are in it. */
function markIn(report, said, at) {
  const isAt = (place, offset) => report[place + offset]?.word === said[at + offset];
  const near = (place) => [-3, -2, 1, 2].filter((offset) => isAt(place, offset)).length;
  const places = report.flatMap((_, place) => (isAt(place, -1) && isAt(place, 0) ? [place] : []));
  const [best] = places.sort((a, b) => near(b) - near(a));
  if (best) return report[best].mark;
  return [at - 1, at].every((one) => report.some(({ word }) => word === said[one])) ? STOP : undefined;
}

/** How the program sets the marks of dictations in which an editor told which may stand. */
export function marksBy(program) {
  const dictations = markedHeldBack();
  const faults = dictations.map(({ head, said, words, allowed }) => {
    const template = templates.find(({ id }) => id === head[1]);
    const { items, unclear } = planned(template, said, program);
    const text = [...items.map((item) => item.text), ...unclear].join('\n');
    const tokens = tokensOf(text);
    const report = tokens.map(({ word, start }, i) => {
      const between = text.slice(tokens[i - 1]?.end ?? 0, start);
      return { word, mark: /[\n.!?]/.test(between) ? STOP : /[,;:–—(]/.test(between) ? COMMA : NONE };
    });
    return allowed.filter((marks, at) => marks && !((markIn(report, words, at) ?? marks) & marks)).length;
  });
  const gaps = dictations.flatMap(({ allowed }) => allowed.filter(Boolean)).length;
  const percent = (part, whole) => Number(((100 * part) / whole).toFixed(2));
  return {
    dictations: dictations.length,
    faultless: percent(faults.filter((count) => !count).length, dictations.length),
    faultsIn100Gaps: percent(
      faults.reduce((sum, count) => sum + count, 0),
      gaps,
    ),
  };
}

const wordsOf = (text) => clausesIn(text).map(({ word }) => word);

/** The words of findings that stand nowhere in the report, and also not among what has no section. */
export function lostWords(program) {
  return heldBack().flatMap((dictation) => {
    const { template, remarks } = dictation;
    const known = new Set([
      ...written(template, dictated(dictation), program).map(({ word }) => word),
      ...template.sections.flatMap(({ t, aliases = [] }) => [t, ...aliases].flatMap(wordsOf)),
    ]);
    // The ready text says what is normal and how the study was made, and the levels stand for «на этом уровне».
    return remarks
      .filter(({ titles, isNormal }) => !isNormal && !titles.some((title) => ['Методика', ...ANYWHERE].includes(title)))
      .flatMap(({ breaths }) => aloud(breaths.join(' ').replace(/,(?!\d)/g, '\n')).split('\n'))
      .filter((clause) => !program.saysNormal(clause))
      .flatMap((clause) => wordsOf(program.asWritten(clause)).filter((word) => word.length > 5 && !known.has(word)));
  });
}
