// no-i18n-file: Russian words
/** How well a phrase fits each section, by the structures and findings that the sections' titles and texts name. */
import type { SectionHeading } from '../../../base/records/report.ts';
import { low, WORD_END, WORD_START } from '../../../base/wordEdges.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { findingWords, stateWords, usualWords, withWholeTerms } from '../../language/denials/findings.ts';
import { placesIn } from '../../language/denials/places.ts';
import { FACT_LEVEL, factText } from '../../language/factText.ts';
import { allMatches, distinct, wordStart } from '../../language/forms.ts';
import { TITLES } from '../../plainReport.ts';
import { isNameless, SACRUM, VERTEBRAL_BODIES } from '../sections.ts';
import { stem } from './cues.ts';
import { nameKey, type Vocabulary } from './vocabulary.ts';

/** Words that say how or how much, and so name nothing. */
const SAYS_NOTHING = new RegExp(
  `${WORD_START}(?:${[
    '(?:(?:прав|лев)[а-я]+ )?подвздошн[а-я]+ (?:област|ямк)[а-я]*',
    'не|ни|нет|без|из|от|до|за|на|по|под|над|при|для|или|как|его|ее|их|обе|оба|обоих|обеих|мм|см|мл|дополнительно|(?:компенсаторн|викарн|мягкотканн)[а-я]*',
    'зон[аеуы] исследования|видим[а-я]+|компенсатор[а-я]+|хроническ[а-я]+|викарн[а-я]+|форм[аыу]|прав(?!ил)[а-я]*|справа|слева|умеренн[а-я]*|небольш[а-я]*',
    '(?:лев|выявл|определя|обнаруж|визуализ|отмеча|прослежива|располож|сохран|измен|обычн|особенност|патологи)[а-я]*',
    '(?:признак|размер|толщин|ширин|высот|контур|структур|строени|сигнал|увелич|предел|степен|единичн)[а-я]*',
    '(?:сторон|двусторонн|множественн|диаметр|уровн|област|участ|наличи|характер|состояни|начальн|выраженн|минимальн|картин|болезн)[а-я]*|после',
  ].join('|')})${WORD_END}`,
  'g',
);

/** Parts and positions, which every organ has: they only tell apart what other words name. */
const RELATION =
  /^(?:отде?л|част|кра[йея]?|стенк|полост|поверхн|зон|ветв|групп|ткан|верхн|нижн|передн|задн|средн|внутрен|наружн|боков|медиал|латерал|больш|мал|главн|общ|тел|объем|образован|глубок|промежут|брюшн$|дистал|проксим|пристен|просвет)/;

const PART = /^(?:дол|половин|сегмент|рог|полюс|квадрант|кор[ня]|шейк|ножк|купол)/;

/** «почек» and «почка», «ахилл» and «ахиллово» are one word. */
const rootOf = (word: string): string =>
  stem(word)
    .replace(/(?<=[а-я]{4})ь$/, '')
    .replace(/(?<=[а-я])([бвгджзйклмнпрстфхцчшщ])[ео]([клнр])$/, '$1$2')
    .replace(/(?<=[а-я]{4})[ое]в$/, '')
    .slice(0, 11);

const rootsOf = (text: string): string[] =>
  allMatches(low(text).replace(SAYS_NOTHING, ' '), /[а-яa-z]{3,}|[а-яa-z]\d/g).map(rootOf);

/** «гайморит» speaks of «Гайморовы пазухи». */
const beginningOf = (root: string): string =>
  root.length >= 6 && !/^(?:внутри|позвон)/.test(root) ? `${root.slice(0, 6)}…` : '';

const SIDES: [RegExp, string][] = [
  [wordStart('прав(?!ильн)|справа'), 'справа'],
  [wordStart('лев[аоыу]|слева'), 'слева'],
];
const sidesOf = (text: string): string[] => SIDES.flatMap(([side, name]) => (side.test(low(text)) ? [name] : []));

interface Words {
  roots: string[];
  /** The roots that name a structure, and those that name a finding. */
  structures: string[];
  findings: string[];
  pairs: string[];
  places: string[];
  traits: string[];
}

const matchesOf = (text: string, words: typeof findingWords): string[] =>
  words.flatMap(({ pattern }) => allMatches(text, pattern)).flatMap(rootsOf);

const traitsOf = (text: string, words: typeof findingWords): string[] =>
  words.flatMap(({ pattern, traits }) => (text.search(pattern) >= 0 ? [`#${traits[0]}`] : []));

function wordsOf(said: string): Words {
  const text = withWholeTerms(low(said));
  const roots = rootsOf(text);
  const findings = distinct(matchesOf(text, findingWords));
  const states = new Set([...matchesOf(text, stateWords), ...matchesOf(text, usualWords)]);
  return {
    roots,
    structures: distinct(roots).filter((root) => !findings.includes(root) && !states.has(root)),
    findings,
    pairs: roots.slice(1).map((root, i) => `${roots[i]} ${root}`),
    places: placesIn(text).map((path) => `@${path}`),
    traits: distinct(traitsOf(text, findingWords)),
  };
}

/** Titles, texts and knowledge come again with each dictation; there are some thousand of them. */
const written = new Map<string, Words & { usual: string[] }>();
function wordsOfWritten(text: string) {
  let words = written.get(text);
  if (!words) {
    if (written.size > 8000) written.clear();
    words = { ...wordsOf(text), usual: distinct(traitsOf(low(text), usualWords)) };
    written.set(text, words);
  }
  return words;
}

const sentencesIn = (text: string): string[] => text.split(/(?<=[.;])\s+/).filter(Boolean);

/** Reads all that is known beforehand, between frames: the first phrase would wait for it. */
export async function readVocabulary(known: Vocabulary): Promise<void> {
  const pause = timeSlicer();
  for (const texts of known.values())
    for (const { text, finding } of texts)
      for (const one of finding ? [text] : sentencesIn(text)) {
        wordsOfWritten(one);
        await pause();
      }
}

const OF_VERTEBRA = 'позвонок кости';

const OF_CORD = /сиринг|гидромиел|спинн[а-я]+ мозг|интрамедулл/;

/** Outside the spine «Th9» only says that a vertebra is meant, and «S7» that a segment is. */
function withNamedLevels(phrase: string, ofLevel: string, ofStretch: string): string {
  const facts = factText(phrase);
  const isOfCord = OF_CORD.test(facts);
  // «Метастаз в S7 печени» in a study of the chest
  const ofSegment = /печен|легк/.test(facts) ? ' ' : ofLevel;
  return facts
    .replace(/(?<![а-яa-z-])s(?:[1-9]|10)(?:-s\d+|(?![\d-]))/g, ofSegment)
    .replace(FACT_LEVEL, (level) => (isOfCord ? ' ' : level.includes('-') ? ofStretch : OF_VERTEBRA));
}

/** What only one organ of a template has. */
const PARTS: [title: string, part: RegExp, organ: string][] = [
  [
    'Щитовидная железа',
    /^(?:(?:в|на) )?(?:(?:прав|лев)[а-я]+ дол[яеию]|перешее?[кй][а-я]*|(?:об[еа]|обеих) дол[ияе][а-я]*)(?![а-я])/,
    'щитовидной железы',
  ],
  [
    'Ретробульбарная клетчатка',
    /(?<!(?:стен|дн|крыш|пазух|костн)[а-я]* (?:[а-я]+ )?)(?:орбит|глазниц)(?:а|ы|е|у|ой)(?![а-я])/,
    'ретробульбарная клетчатка',
  ],
  ['Гипофиз', /^(?:(?:в|на) )?(?:прав|лев|передн|задн|центральн)[а-я]+ (?:половин|дол|част|отдел)[а-я]*/, 'гипофиза'],
];

/** «Спондилёз шейного отдела» is no lordosis, though that is called the cervical one. */
const OWN_REGION = /(?<![а-я])(?:шейн|грудн|поясничн|пояснично[- ]крестцов)[а-я]* отдел[а-я]*(?: позвоночника)?/g;

const WEIGHTS = { title: 3, text: 1.6, hint: 1, known: 0.8 };
const FINDING = 0.5;
/** «базальные» alone may be the nuclei or the cisterns. */
const ADJECTIVE = /(?:[лнчрдзвт]ь?н|[лн]ь|ск|ов|ев)$/;

export interface Fit {
  to: number;
  /** By all that the phrase names, and by structures alone. */
  score: number;
  named: number;
  /** The place in the phrase of the first word that the section names. */
  first: number;
}

export interface SectionWords {
  /** The best first; sections that a phrase doesn't speak of are left out. */
  fits(phrase: string): Fit[];
  /** Whether a phrase names a structure, known or not. */
  namesStructure(phrase: string): boolean;
  /** Whether all findings of a phrase are known to occur in a section. */
  mayHold(phrase: string, at: number): boolean;
}

/** The first traits of «киста», «гематома», «метастаз» and their like. */
const MASSES = ['#cyst', '#mass', '#knot', '#tumour', '#metastasis', '#cancer', '#abscess', '#blood', '#lesion'];

interface Saying {
  at: number;
  roots: string[];
  /** It names no structure, so that a structure in the phrase outweighs it. */
  bare: boolean;
  /** It is known of a section of this very name, and not of one like it. */
  own: boolean;
}

/** `sections` with their texts, where the caller knows them. */
export function sectionWords(sections: readonly (SectionHeading & { x?: string })[], known: Vocabulary): SectionWords {
  const weights = new Map<string, number[]>();
  const sayings: Saying[] = [];
  /** The findings that each section may hold. */
  const possible = sections.map(() => new Set<string>());

  function add(key: string, at: number, weight: number): void {
    if (!key) return;
    const list = weights.get(key) ?? sections.map(() => 0);
    weights.set(key, list);
    list[at] = Math.max(list[at]!, weight);
  }

  function addText(text: string, at: number, weight: number): void {
    const { roots, structures, findings, pairs, places, traits, usual } = wordsOfWritten(text);
    // A sentence begins with what it is about.
    if (structures[0] && structures[0] === roots[0]) add(roots[0], at, weight * 1.3);
    for (const root of [...structures, ...findings]) add(beginningOf(root), at, weight);
    for (const key of [...structures, ...pairs, ...places]) add(key, at, weight);
    for (const finding of [...findings, ...traits]) possible[at]!.add(finding);
    // What other templates deny there leads nowhere: every soft tissue is free of cysts somewhere.
    if (weight === WEIGHTS.known) return;
    for (const trait of [...traits, ...usual]) add(trait, at, findings.includes(roots[0]!) ? weight * 1.3 : weight);
    // «Аневризмы и мальформации» takes every aneurysm, whatever its artery.
    const isNamed = text === sections[at]!.t && findings.includes(roots[0]!);
    for (const root of findings) add(`!${root}`, at, isNamed ? 6 * weight : weight);
  }

  function addFinding(text: string, at: number, own: boolean): void {
    const { roots, structures, traits } = wordsOfWritten(text);
    for (const trait of traits) possible[at]!.add(trait);
    const bare = structures.length === 0;
    // A mass may be anywhere: «киста» of soft tissues says nothing of «Кости и мягкие ткани» beside a liver.
    const isAnywhere = bare && roots.length === 1 && MASSES.some((trait) => traits.includes(trait));
    if (roots.length > 0 && (own || !isAnywhere)) sayings.push({ at, roots: distinct(roots), bare, own });
    for (const root of roots) {
      add(beginningOf(root), at, WEIGHTS.known);
      possible[at]!.add(root);
    }
  }

  sections.forEach(({ t, k, aliases = [], x = '', hint = '' }, at) => {
    if (k || isNameless(t)) return;
    const names = [t, ...aliases];
    for (const name of names) {
      addText(name, at, WEIGHTS.title);
      for (const side of sidesOf(name)) add(side, at, WEIGHTS.title);
    }
    for (const sentence of sentencesIn(x)) addText(sentence, at, WEIGHTS.text);
    // Where the template says nothing, only the hint tells what belongs here.
    addText(hint, at, x.trim() ? WEIGHTS.hint : WEIGHTS.title);

    const keys = names.map(nameKey);
    for (const [name, texts] of known) {
      if (!keys.some((key) => key.includes(name) || name.includes(key))) continue;
      for (const { text, finding } of texts)
        if (finding) addFinding(text, at, keys.includes(name));
        else for (const sentence of sentencesIn(text)) addText(sentence, at, WEIGHTS.known);
    }
  });

  const isSpine = sections.some(({ t }) => t === VERTEBRAL_BODIES);
  const has = (title: string) => sections.some(({ t }) => t === title);
  /** «S6» is a segment of the lung or of the liver, and «S2» a part of the sacrum. */
  const ofLevel = has(SACRUM) ? 'крестца' : `сегмент ${has('Лёгкие') ? 'лёгкого' : has('Печень') ? 'печени' : ''}`;

  /** Below the skull «C2-C5» tells how far the cord's syrinx reaches. */
  const ofStretch = has('Спинной мозг') ? ' ' : OF_VERTEBRA;

  /** «Анкилоз крестцово-подвздошного сустава» tells in a study of these joints no more than «анкилоз». */
  const ownJoint = /([а-я-]{4,}?)(?:ого|их|ых) сустав/.exec(
    low(sections.find(({ t }) => t === TITLES.method)?.x ?? ''),
  );
  const ownAdjective = ownJoint && new RegExp(`${WORD_START}${ownJoint[1]}[а-я]* (?:сустав|сочленен)[а-я]*`, 'g');

  const parts = PARTS.filter(([title]) => has(title));

  /** «Болезнь Крона» where only the rectum is described. */
  const partOf = (place: string) => [...weights.keys()].find((key) => key.startsWith(`${place}/`));

  function fits(whole: string): Fit[] {
    const said = low(whole).replace(ownAdjective ?? OWN_REGION, '');
    // Where only the gall bladder has a section, the urinary one belongs to the kidneys.
    const heard = weights.has('@bladder') ? said : said.replace(/(мочев[а-я]+) пузыр[а-я]*/gi, '$1');
    const whose = parts.reduce((text, [, part, organ]) => text.replace(part, `$& ${organ}`), heard);
    const phrase = isSpine ? factText(whose).replace(FACT_LEVEL, ' ') : withNamedLevels(whose, ofLevel, ofStretch);
    const { roots, structures, findings, pairs, places, traits } = wordsOf(phrase);
    const scores = sections.map(() => 0);
    /** The fewer sections share a word, the more it tells. */
    const count = (key: string, factor: number) => {
      const list = weights.get(key);
      const sum = list?.reduce((all, weight) => all + weight, 0) ?? 0;
      list?.forEach((weight, at) => {
        if (weight) scores[at]! += (factor * weight * weight) / sum;
      });
    };
    const countWord = (root: string, key: string, factor: number) =>
      weights.has(key) ? count(key, factor) : count(beginningOf(root), 0.6);

    for (const pair of pairs) count(pair, 1);
    for (const root of structures) if (!RELATION.test(root)) countWord(root, root, ADJECTIVE.test(root) ? 0.6 : 1);
    for (const place of places) {
      let whole = place;
      while (!weights.has(whole) && whole.includes('/')) whole = whole.slice(0, whole.lastIndexOf('/'));
      if (!weights.has(whole)) whole = partOf(place) ?? whole;
      // In a pelvis a hydronephrosis is seen by the ureters.
      if (!weights.has(whole) && place.startsWith('@kidneys/system')) whole = '@ureters';
      if (!weights.has(whole) && ['@mesorectum', '@sphincter'].includes(place)) whole = '@bowel/rectum';
      count(whole, 1);
    }
    const named = [...scores];
    for (const root of findings) countWord(root, `!${root}`, FINDING);
    for (const trait of traits) count(trait, 0.3);
    for (const side of sidesOf(phrase)) count(side, FINDING);

    const namesStructure = named.some((score) => score > 0);
    const all = new Set(roots);
    const best = new Map<number, number>();
    for (const { at, roots: needed, bare, own } of sayings)
      if (needed.every((root) => all.has(root))) {
        const weight = (bare ? (namesStructure ? 0.3 : 1) : 1.3) * (own ? 1 : 0.5);
        best.set(at, Math.max(best.get(at) ?? 0, needed.length * weight));
      }
    for (const [at, length] of best) scores[at]! += length;

    const told = [...scores];
    for (const root of structures) if (RELATION.test(root)) count(root, 0.3);
    return scores
      .map((score, to) => ({
        to,
        score: told[to]! > 0 ? score : 0,
        named: named[to]!,
        first: roots.findIndex((root) => (weights.get(root)?.[to] ?? 0) >= WEIGHTS.text),
      }))
      .filter(({ score }) => score > 0)
      .sort((a, b) => b.score - a.score);
  }

  return {
    fits,
    namesStructure: (phrase) =>
      wordsOf(factText(phrase)).structures.some((root) => !RELATION.test(root) && !PART.test(root)),
    mayHold(phrase, at) {
      const { findings, traits } = wordsOf(phrase);
      const isKnown = (finding: string) => possible[at]!.has(finding);
      // Where there may be a cyst, there may be a tumour.
      const isMass = (trait: string) => MASSES.includes(trait) && MASSES.some(isKnown);
      return findings.every(isKnown) || (traits.length > 0 && traits.every((trait) => isKnown(trait) || isMass(trait)));
    },
  };
}
