// How well the program reads the dictations that it has not learned from.
import { clausesIn, saysSomething } from './learned.mjs';
import { CONCLUSION, heldBack } from './material.mjs';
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

/** For each word of one text where the other has it, or -1: their longest common subsequence. */
function aligned(one, other) {
  const width = other.length + 1;
  const common = new Uint16Array((one.length + 1) * width);
  for (let i = one.length - 1; i >= 0; i--)
    for (let j = other.length - 1; j >= 0; j--) {
      const [here, below] = [i * width + j, (i + 1) * width + j];
      common[here] = one[i] === other[j] ? common[below + 1] + 1 : Math.max(common[below], common[here + 1]);
    }
  let j = 0;
  return one.map((word, i) => {
    const start = i * width;
    while (j < other.length && common[start + j] === common[start + j + 1]) j++;
    return word === other[j] && common[start + j] > common[start + width + j] ? j++ : -1;
  });
}

/** The words of the report that the program makes, each with its section and its sentence. */
function written({ sections }, said, { plan }) {
  const { items, unclear } = plan(sections, said);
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

const kindOf = ({ isReport, isSpoken }) => (isSpoken ? 'spoken' : isReport ? 'reports' : 'dictations');

/** What is concluded where nobody says «заключение». */
const concluded = (one, program) =>
  judged({ ...one, announces: false }, program)
    .filter((_, i) => one.remarks[i].titles.includes(CONCLUSION))
    .map((answers) => ({ kind: 'conclusions', ...answers }));

const KINDS = ['reports', 'spoken', 'conclusions', 'dictations'];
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

const wordsOf = (text) => clausesIn(text).map(({ word }) => word);

/** The words of findings that stand nowhere in the report, and also not among what has no section. */
export function lostWords(program) {
  return heldBack().flatMap((dictation) => {
    const { template, remarks } = dictation;
    const known = new Set([
      ...written(template, dictated(dictation), program).map(({ word }) => word),
      ...template.sections.flatMap(({ t }) => wordsOf(t)),
    ]);
    // The ready text says what is normal and how the study was made, and the levels stand for «на этом уровне».
    return remarks
      .filter(({ titles, isNormal }) => !isNormal && !titles.some((title) => ['Методика', ...ANYWHERE].includes(title)))
      .flatMap(({ breaths }) => aloud(breaths.join(' ').replace(/,(?!\d)/g, '\n')).split('\n'))
      .filter((clause) => !program.saysNormal(clause))
      .flatMap((clause) => wordsOf(program.asWritten(clause)).filter((word) => word.length > 5 && !known.has(word)));
  });
}
