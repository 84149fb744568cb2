// no-i18n-file: spoken Russian
/** Assigns each dictated remark to a section. What no section takes safely is left to the doctor. */
import { isRecord } from '../../../base/isRecord.ts';
import type { Correction } from '../../../base/records/drafts.ts';
import type { ReportTemplate } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../../base/yielding.ts';
import { saysCorrection, takesBack } from '../../language/corrections.ts';
import { distinct, dPlain, wordStart } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { asWritten } from '../../language/spelling.ts';
import { namesOnlyStudy, studyOpened } from '../../placing/anyReport.ts';
import { applyingCorrections, standing } from '../../placing/appliedCorrections.ts';
import { withPlacesCarried } from '../../placing/carried.ts';
import { OF_ONE_SIDE } from '../../placing/carriedTraits.ts';
import { sideIn } from '../../placing/contextTraits.ts';
import { isFinding, isNoun, isStructure } from '../../placing/learned.ts';
import { saysNormal } from '../../placing/normal.ts';
import { namesOnly } from '../../placing/organNames.ts';
import { textOf } from '../../placing/remarks.ts';
import { type PlacedRemark, readerOf } from '../../placing/reportReader.ts';
import {
  ALL,
  COMPARISON,
  HISTORY,
  type KnownSection,
  METHOD,
  OTHERS,
  WHOLE_STUDY,
} from '../../placing/reportSubjects.ts';
import { isAdjective, isOblique, isPredicate } from '../../placing/wordForms.ts';
import { plainWords, wordsOf } from '../../placing/words.ts';
import templates from '../../templates/templates.json';
import { answered, lacksSize, withoutMarks } from '../calculated.ts';
import { advisedIn } from '../conclusion/advice.ts';
import { conclusionRange, dictatedConclusion, withoutAlsoConcluded } from '../conclusion/dictated.ts';
import { isTalk, namesSide, onlyNamesStudy, studyWords } from '../pieces/idleWords.ts';
import { conclusionIndex } from '../sections.ts';
import { soundsGarbled } from './misheard.ts';
import { withAdviceApart, withBackReferences } from './saidLater.ts';

export interface RoutingPlan {
  items: { id: number; to: number; text: string }[];
  /** Phrases that no section takes safely, as dictated. */
  unclear: string[];
  /** Placed phrases to compare with the dictation, and earlier versions of a repeated conclusion. */
  attention: string[];
  /** Corrections that changed the remark before them. */
  fixed: Correction[];
}

export const MAX_DICTATION = 6000;

const NO_CONCLUSION = /^(?:не диктую|не буду диктовать|не требуется|оставьте пустым)[.!\s]*$/i;

/**
 * «КТ брюшной полости» or «правый локоть», said first in a breath of its own, is no part of a remark, nor is «подождите». «Голова»
 * leads what is found there, where no ready text tells that it was examined. «Так» by itself says nothing.
 */
const withTalkApart = (said: string, study: string): string =>
  said.replace(/^так[ ,.]*(?:\n|$)/gim, '').replace(/^.+$/gm, (line, at: number) => {
    const namesStudy = !at && (study.trim() || !namesOnly(plainWords(line)));
    return isTalk(line) || (namesStudy && (onlyNamesStudy(line, study) || namesSide(line, study)))
      ? `\n${line}\n`
      : line;
  });

/** The words by which each region's sections are called. */
const CALLED = (templates as ReportTemplate[]).map(({ sections }) => plainWords(sections.map(({ t }) => t).join(' ')));
const MANY = 6;
/** «Хрящ», «клетчатка», «сустав»: no organ of its own. */
const isOfMany = (word: string): boolean =>
  CALLED.filter((words) => words.some((one) => one.slice(0, 5) === word.slice(0, 5))).length > MANY;

/** A name tells its section so surely. */
const SURELY = 0.9;
const sectionOfName = (name: string, sections: readonly KnownSection[]): KnownSection | undefined => {
  const [{ to, share }] = readerOf(sections).suits(name) as [{ to: number; share: number }];
  return share > SURELY ? sections[to] : undefined;
};

/** «Лимфоузлы» says no more than «Лимфатические узлы». */
const isInTitle = (name: string, { t }: KnownSection): boolean =>
  plainWords(name).every((word) => plainWords(t).some((one) => isFormOf(one, word) || word.endsWith(one)));

/** «Правая почка:» on a line of its own is what comes next spoken of, unless that names another organ. */
function withNamesJoined(said: string, sections: readonly KnownSection[]): string {
  const { namedIn } = readerOf(sections);
  // «Левый диск · он деформирован»
  return said.replace(/^([^\n:]+):\n+(?:он[аои]? )?(?=(.+))/gm, (whole, name: string, next: string) => {
    if (sections.some(({ t }) => dPlain(t) === dPlain(name))) return whole;
    const [words, [first = '']] = [plainWords(name), plainWords(next)];
    const own = sectionOfName(name, sections);
    // «Хрящ истончён» behind «надколенник»: its ready text tells of that, too.
    if (own && isInTitle(name, own) && isStructure(first) && low(own.x ?? '').includes(first.slice(0, 4)))
      return `${own.t}:\n`;
    const isNamedAgain = plainWords(next).some((word) => isFormOf(word, words.at(-1)!));
    // «Без динамики» names «Сравнение», but nothing that could be meant instead.
    const namesOther = namedIn(first).some((at) => plainWords(sections[at]!.t).some(isStructure));
    if (isNamedAgain || (namesOther && !isOfMany(first))) return '';
    // «Холедох · расширен» is one sentence.
    return `${name}${isPredicate(first) ? ' ' : ': '}`;
  });
}

/** «МРТ тазобедренных суставов»: each section tells of either joint, */
const OF_PAIR = /тазобедренных суставов/i;
/** and of what is between them, or in both. */
const OF_BOTH = /^(?:об[аео]|двух|лон|лобк|крест|таз(?!обед))/;

/** «Левый сустав:», and in a study of both «слева», holds for what is told next in other sections, until a side or what both have is named. */
function withSides(all: readonly PlacedRemark[], sections: readonly KnownSection[], said: string): PlacedRemark[] {
  const study = studyWords('', sections);
  // «Правое запястье» names a study of that alone.
  const isOfOneSide =
    OF_ONE_SIDE.test(study) && distinct(plainWords(said).flatMap((word) => sideIn(word) ?? [])).length < 2;
  const withoutStudy = (text: string) =>
    text.replace(/^[^:,\d]+: /, (lead) => (isOfOneSide && namesSide(lead.slice(0, -2), study) ? '' : lead));
  const remarks = all.map((one) => ({ ...one, text: withoutStudy(one.text) }));
  const isOfPair = OF_PAIR.test(studyWords('', sections));
  let side = '';
  let told: number[] = [];
  const sided = remarks.map(({ text, to }) => {
    const [, name, thing = ''] = /^((?:лев|прав)[а-яё]+(?: ([а-яё]+))?): /i.exec(text) ?? [];
    const words = plainWords(text);
    const subject = words.find((word) => !isAdjective(word)) ?? '';
    const isOfBoth =
      (isStructure(subject) && /(?:[ыи]|жилия|[ая]х)$/.test(subject)) ||
      // «Хрящ вертлужных впадин»
      words.some((word, i) => /[а-я]{3}[ыи]х$/.test(word) && isStructure(words[i + 1] ?? '')) ||
      (isOfPair && words.some((word) => OF_BOTH.test(word)));
    const sides = distinct(words.flatMap((word) => sideIn(word) ?? []));
    if (isOfPair && sides.length === 1) [side, told] = [`с${sides[0] === 'лев' ? 'лева' : 'права'}`, [to]];
    else if (name) [side, told] = [isOfMany(thing) || !sectionOfName(name, sections) ? `${name}:` : '', [to]];
    else if (isOfBoth || sides.length) side = '';
    const isName = isOfPair && sides.length === 1 && namesOnly(words) > 0 && !sections[to]?.k;
    if (isName) {
      told = [];
      return { to, text: '' };
    }
    const isElsewhere = side && !told.includes(to) && sections[to] && !sections[to].k && sections[to].t !== OTHERS;
    told.push(to);
    const [lead = '', called = ''] = /^([^:,\d]+): /.exec(text) ?? [];
    const isSaidTwice =
      sections[to] &&
      (dPlain(called) === dPlain(sections[to].t) || (said.includes(`${called}:\n`) && isInTitle(called, sections[to])));
    return { to, text: isElsewhere ? `${side} ${text}` : isSaidTwice ? text.slice(lead.length) : text };
  });
  return sided.filter(({ text }) => text);
}

const OF_SIDES = /(?<![а-яё])(?:суставах|обеих сторон|(?:симметричн|двусторонн)[а-яё]*)(?![а-яё])/i;
/** «Диски не смещены» and «жидкости в суставах нет» are told of «Правый сустав» and «Левый сустав». */
function withBothSides(remarks: readonly PlacedRemark[], sections: readonly KnownSection[]): PlacedRemark[] {
  const otherSide = (to: number) => {
    const [, side = ''] = /^(Прав|Лев)ый сустав$/.exec(sections[to]?.t ?? '') ?? [];
    return side ? sections.findIndex(({ t }) => t === `${side === 'Лев' ? 'Прав' : 'Лев'}ый сустав`) : -1;
  };
  return remarks.flatMap((one) => {
    const words = plainWords(one.text);
    const first = words.find((word) => !isAdjective(word)) ?? '';
    const isOfBoth = OF_SIDES.test(one.text) || (/[ыи]$/.test(first) && isStructure(first) && !isFinding(first));
    const other = isOfBoth && !words.some(sideIn) ? otherSide(one.to) : -1;
    return other < 0 ? one : [one, { ...one, to: other }];
  });
}

/** «По сравнению с КТ от 15.01.2025» is no sentence, and its section's title says what the study is for. */
const withoutTitle = (text: string): string =>
  text.replace(/^(?:(?:по|в|при) )?сравнени[еюи] с (исследовани|[а-я]*[кр]т)(?:ем)?(?= [^,]*от [\d.]+$)/i, (_, study) =>
    study.replace(/и$/, 'ие'),
  );

/** The remarks of a stretch of dictation, each under its section. */
function* remarksIn(stretch: string, sections: readonly KnownSection[]): Steps<PlacedRemark[]> {
  const study = studyWords('', sections);
  const method = sections.findIndex(({ t }) => t === METHOD);
  const [line = ''] = (method >= 0 && stretch.match(/\S.*/)) || [];
  const opened = studyOpened(line);
  const said = withTalkApart(opened ? stretch.replace(line, '') : stretch, study);
  const read = yield* readerOf(sections).reading(withNamesJoined(said, sections));
  const told = withBackReferences(withAdviceApart(read, sections, said), sections);
  const remarks = withBothSides(withPlacesCarried(withSides(told, sections, said), sections), sections);
  if (opened) remarks.unshift({ text: textOf(opened), to: method });
  for (const remark of remarks) if (sections[remark.to]?.t === COMPARISON) remark.text = withoutTitle(remark.text);
  // Without ready text nothing else names it.
  // «Контроль» tells why the study was made.
  const isOwn = (to: number) => sections[to]?.k || sections[to]?.t === HISTORY;
  return study.trim() ? remarks.filter(({ text, to }) => isOwn(to) || !onlyNamesStudy(text, study)) : remarks;
}

const needsAttention = (text: string): boolean =>
  [saysCorrection, takesBack, lacksSize, soundsGarbled].some((isOpen) => isOpen(text));

/** «Киста почки» says nothing more than «простая киста правой почки». */
function isSaidBy(others: readonly string[], one: string): boolean {
  const words = wordsOf(one);
  const row = (all: readonly string[]) => ` ${all.join(' ')} `;
  const isCompared = (word: string) => words.includes(word) || !(isAdjective(word) || isOblique(word));
  return others.some((other) => row(wordsOf(other).filter(isCompared)).includes(row(words)));
}

/** With what was added to the conclusion. */
function withAdded(sentences: readonly string[], added: readonly string[]): string {
  const more = distinct(added.flatMap((text) => text.split('\n'))).filter((one) => !isSaidBy(sentences, one));
  const [first = '', ...others] = more;
  const all = sentences.filter((one) => !isSaidBy(more, one));
  // «Со значительным отёком» goes on with the last diagnosis.
  if (all.length && /^(?:Со?|Без) /.test(first))
    all.push(`${all.pop()!.replace(/\.$/, '')} ${low(first[0]!)}${first.slice(1)}`);
  else if (first) all.push(first);
  return [...all, ...others].join('\n');
}

export function* planning(sections: KnownSection[], heard: string): Steps<RoutingPlan> {
  const written = asWritten(heard, sections);
  yield;
  const { text, fixed } = yield* applyingCorrections(written);
  const { text: counted, answers } = answered(text);
  const { text: whole, added, advised: alsoAdvised } = withoutAlsoConcluded(counted);
  // What is added to a conclusion ends it.
  const said = conclusionRange(whole, sections, true) ? counted : whole;
  yield;
  const result: RoutingPlan = { items: [], unclear: [], attention: [], fixed };
  const place = (to: number, said: string) => {
    // «Правая норма», but a conclusion may be «возрастная норма»
    const text = sections[to]?.k ? said : said.replace(/^([^\d,]+) норма(?=\.?$)/, '$1 без особенностей');
    if (to < 0 || text.includes('?')) result.unclear.push(text);
    else result.items.push({ id: result.items.length + 1, to, text });
    if (to >= 0 && needsAttention(text)) result.attention.push(text);
  };
  let saysStudy = '';
  const others = sections.findIndex(({ t }) => t === OTHERS || t === ALL);
  const advice = sections.findIndex(({ k }) => k === 'rec');
  /** «КТ лёгких» behind advice is what is to be done next. */
  const isStudy = (text: string, to: number) => sections[to]?.t === METHOD || namesOnlyStudy(text);
  const ready = low(sections.map(({ t, x = '' }) => `${t} ${x}`).join(' '));
  const hasReady = sections.some(({ k, x }) => !k && x);
  /** «Без особенностей», but not «копчик без особенностей» or «остальное без особенностей» where the ready text tells of none. */
  const isSaidAlready = (text: string): boolean =>
    saysNormal(text) &&
    (hasReady || !result.items.length) &&
    wordsOf(text).every((word) => !(isStructure(word) && isNoun(word)) || ready.includes(word.slice(0, 5)));
  function* describe(stretch: string): Steps<void> {
    for (const { text, to } of yield* remarksIn(withoutAlsoConcluded(stretch).text, sections)) {
      // The ready text of the other sections says it already.
      if (isTalk(text)) result.unclear.push(text);
      else if (advice >= 0 && result.items.at(-1)?.to === advice && isStudy(text, to)) place(advice, text);
      else if (to !== WHOLE_STUDY) place(to, text);
      else if (isSaidAlready(text)) saysStudy ||= text;
      else place(others, text);
    }
  }

  const last = conclusionRange(said, sections);
  const conclude = (text: string) => place(conclusionIndex(sections), text);
  if (!last && added.length) conclude(withAdded([], added));
  // Only the last conclusion counts; earlier ones are shown, and what was said between them is description.
  const between: string[] = [];
  let before = said.slice(0, last?.start);
  const earlierIn = (text: string) => conclusionRange(text, sections, true);
  for (let earlier = earlierIn(before); earlier; earlier = earlierIn(before)) {
    result.attention.push(before.slice(earlier.start, earlier.end).trim());
    between.unshift(before.slice(earlier.end));
    before = before.slice(0, earlier.start);
  }
  for (const stretch of [before, ...between]) yield* describe(stretch);
  if (last) {
    const sentences = dictatedConclusion(said, sections).split('\n');
    const advised = advice < 0 ? [] : advisedIn(sentences);
    const conclusion = withAdded(
      sentences.filter((one) => !advised.includes(one)),
      added,
    );
    if (conclusion) conclude(conclusion);
    else if (!NO_CONCLUSION.test(last.text)) place(-1, last.text);
    for (const one of advised) place(advice, one);
    yield* describe(said.slice(last.end));
  }
  for (const one of alsoAdvised) place(advice < 0 ? conclusionIndex(sections) : advice, one);
  // When nothing else was said, that is the conclusion, in the template's words if it has any.
  const conclusion = conclusionIndex(sections);
  if (saysStudy && !result.items.length && !result.unclear.length)
    place(conclusion, sections[conclusion]?.x?.trim() || saysStudy);
  const placed = [...result.items.map(({ text }) => text), ...result.unclear].join('\n');
  const withAnswer = (one: string) => withoutMarks(one, answers);
  return {
    items: result.items.map((item) => ({ ...item, text: withAnswer(item.text) })),
    unclear: result.unclear.map(withAnswer),
    attention: distinct(result.attention).map(withAnswer),
    fixed: standing(result.fixed, placed),
  };
}

export const plan = (sections: KnownSection[], said: string): RoutingPlan => inOneGo(planning(sections, said));

const BREAK_INSIDE_PHRASE = new RegExp(`(${wordStart('не|без').source}|,)[ \\t]*\\n\\s*`, 'gi');

/** The plan for text that the doctor typed into the sections; null for malformed rows or too much text. */
export function fromSections(sections: KnownSection[], rows: unknown): RoutingPlan | null {
  if (!Array.isArray(rows)) return null;
  const items: RoutingPlan['items'] = [];
  let length = 0;
  for (const row of rows) {
    const { to, text } = isRecord(row) ? row : ({} as Record<string, unknown>);
    if (typeof to !== 'number' || !sections[to] || typeof text !== 'string') return null;
    length += text.length;
    if (length > MAX_DICTATION) return null;
    const paragraphs = text
      .replace(/\r\n?/g, '\n')
      .replace(BREAK_INSIDE_PHRASE, '$1 ')
      .split(/(?<=[.!?;])[ \t]*\n+/);
    for (const paragraph of paragraphs) if (paragraph.trim()) items.push({ id: items.length + 1, to, text: paragraph });
  }
  return { items, unclear: [], attention: [], fixed: [] };
}
