// no-i18n-file: words of Russian reports
/** What a sentence claims, clause by clause: which traits are found, which are denied, and where. */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import { WORD_START } from '../../../base/wordEdges.ts';
import { factLevels, factText, withShortUnits } from '../factText.ts';
import { sentencesOf } from '../forms.ts';
import { dNum } from '../numbers.ts';
import {
  findingWords,
  GENERAL,
  GONE,
  REMOVED,
  stateWords,
  usualWords,
  withConsequences,
  withWholeTerms,
} from './findings.ts';
import { traitsOfSizes } from './norms.ts';
import { liesIn, placesIn } from './places.ts';
import { type Part, statementsOf } from './runOn.ts';
import { withSharedNoun } from './sharedNoun.ts';

export interface Claim {
  found: ReadonlySet<string>;
  /** Of these, what was named outright: a cyst, and not that it is a mass. */
  named: ReadonlySet<string>;
  denied: ReadonlySet<string>;
  /** Everything about its structure is called normal. */
  general: boolean;
  /** It speaks of what was not named before: «остальные синусы проходимы». */
  ofOthers: boolean;
  places: readonly string[];
  side: 'left' | 'right' | '';
  /** Of a pair, and not of something in the middle. */
  ofBoth: boolean;
  levels: readonly string[];
}

const word = (pattern: string) => new RegExp(`${WORD_START}(?:${pattern})`);

const ABSENT = word(
  'нет(?![а-я])|отсутств|не (?:вижу|нахожу|выявл|определя|обнаруж|найден|видн|визуализиру|содерж|получен|отмеча|наблюда|регистриру|подтвержд)|(?<!не )исключен(?!ь)',
);
const WITHOUT = /(?:^| )без (?!.*(?: с (?!(?:обеих|двух) сторон)| со | при | на фоне | размер))/;
const NOT = /(?:^| )не (?:резко |существенно |значимо )?$/;
/** «Других образований нет» leaves the one that was named. */
const OTHERS = word(
  '(?:активн|нов|свеж)(?:ых|их|ого|его) |друг(?:их|ого|ие)|ин(?:ых|ого) |остальн|больше [а-я]+(?:ов|ий|ей) |кроме|за исключением|дополнительн[а-я]+ к',
);
const GENITIVE = /(?:ов|ев|ей|ых|их|ы|и|а|ния|т|м|к|н)$/;
/** «Киста», where masculine words end so in the genitive. */
export const NOMINATIVE_FEMININE = /(?:кист|(?<!перел)ом|аневризм|грыж|трещин|бляшк)а$|(?:ц|з|ф|г|п|р|д|он)ия$/;
const LEFT = word('лев(?:ый|ая|ое|ые|ого|ой|ому|ом|ую|ых|ым|осторонн[а-я]+)(?![а-я])|слева');
const RIGHT = word('прав(?:ый|ая|ое|ые|ого|ой|ому|ом|ую|ых|ым|осторонн[а-я]+)(?![а-я])|справа');
const BOTH = word(
  '(?:больше|преимущественно) с(?:прав|лев)а|об(?:а|е|оих|еих|оими|еими)(?![а-я])|двусторонн|билатеральн|с (?:двух|2) сторон',
);

/** On one side only they make a pair unequal. */
const UNEVEN = [
  'large',
  'small',
  'thick',
  'wide',
  'narrow',
  'clot',
  'edema',
  'shape',
  'displaced',
  'tumour',
  'mass',
  'cancer',
];

/** These leave a pair as it is. */
const WITHIN = ['aneurysm', 'cyst', 'lesion', 'polyp'];

export function sideOf(text: string): Claim['side'] {
  const [left, right] = [LEFT.test(text), RIGHT.test(text)];
  return left === right ? '' : left ? 'left' : 'right';
}

/** Also when the other one is named too. */
export const namesSide = (text: string, side: Claim['side']): boolean =>
  (side === 'left' && LEFT.test(text)) || (side === 'right' && RIGHT.test(text));

/** Nobody removes them, so that it is a finding when they can't be seen. */
const ALWAYS_SEEN = ['stalk', 'pituitary', 'cisterns', 'ventricle', 'deep', 'ear', 'orbit'];

interface Hit {
  at: number;
  word: string;
  traits: string[];
  denies: string[];
}

const hitsOf = (clause: string, words: typeof findingWords): Hit[] =>
  words.flatMap(({ pattern, ...says }) =>
    Array.from(clause.matchAll(pattern), (match) => ({ at: match.index, word: match[0], ...says })),
  );

/** A clause that only goes on with a list: «очагов, участков консолидации … не выявлено», «без отёка, атрофии». */
function isListPart(clause: string): boolean {
  if (/\d/.test(clause) || ABSENT.test(clause) || /(?:^| )(?:не|с|со|без) /.test(clause)) return false;
  if (hitsOf(clause, stateWords).length + hitsOf(clause, usualWords).length > 0) return false;
  const named = hitsOf(clause, findingWords);
  return named.length > 0 && named.every((hit) => GENITIVE.test(hit.word) && !NOMINATIVE_FEMININE.test(hit.word));
}

const isOpenList = ({ text, closed }: Part) => !closed && isListPart(text);

/** For each clause, where the findings that it denies begin; Infinity for none. */
function denialStarts(parts: Part[]): number[] {
  const clauses = parts.map(({ text }) => text);
  const starts = clauses.map((clause) => {
    if (ABSENT.test(clause)) return 0;
    return WITHOUT.exec(clause)?.index ?? Number.POSITIVE_INFINITY;
  });
  clauses.forEach((clause, i) => {
    if (ABSENT.test(clause) && starts[i] === 0)
      for (let before = i - 1; before >= 0 && isOpenList(parts[before]!); before--) starts[before] = 0;
    if (i > 0 && WITHOUT.test(clauses[i - 1]!) && !parts[i - 1]!.closed && isListPart(clause)) starts[i] = 0;
  });
  return starts;
}

const ROOT = /кореш[а-я]+ [clst]\d\d?(?![\d-])/g;

const levelsBesideRoots = (clause: string) => factLevels(factText(clause).replace(ROOT, ''));

/** «Грыжа C6-C7, корешок C7 сдавлен» leaves the segment below alone. */
function levelsOf(clause: string): string[] {
  const others = levelsBesideRoots(clause);
  return others.length ? others : factLevels(factText(clause));
}

/**
 * «Перелом Th7», «метастазы L1, L3»: of the vertebral body, unless a process or the arch is named. A discitis has spread
 * from the bodies beside it.
 */
const isOfBody = (clause: string, found: ReadonlySet<string>, levels: readonly string[]): boolean =>
  found.has('discitis') ||
  (['fracture', 'metastasis', 'destruction'].some((trait) => found.has(trait)) &&
    levels.some((level) => /^[ctl]\d+$/.test(level)) &&
    !/отростк|дуг[аи]|зуб|спинн/.test(clause));

/** `subject` is the clause that named what this one speaks of. */
function claimOf(clause: string, denialStart: number, subject: string): Claim {
  const found = new Set<string>();
  const denied = new Set<string>();
  const named = new Set<string>();
  const enter = (traits: string[], isFound: boolean) => {
    if (isFound) named.add(traits[0]!);
    for (const trait of isFound ? withConsequences(traits) : traits) (isFound ? found : denied).add(trait);
  };
  const isNegated = (at: number) => NOT.test(clause.slice(0, at));
  const side = sideOf(clause);

  for (const { at, traits, denies } of hitsOf(clause, findingWords)) {
    const isDenied = at >= denialStart || isNegated(at);
    enter(isDenied ? denies : traits, !isDenied);
    if (side && !isDenied && !WITHIN.includes(traits[0]!) && UNEVEN.some((trait) => traits.includes(trait)))
      found.add('asymmetry');
  }
  for (const { at, word: state, traits } of hitsOf(clause, stateWords)) {
    // «Расширенных вен нет» and «пониженного сигнала нет» deny, «расширены, тромбов нет» doesn't.
    const isDenied = isNegated(at) || (at >= denialStart && /(?:[ыи]х|[ое]го)$/.test(state));
    enter(traits, !isDenied);
    if (side && !isDenied && UNEVEN.some((trait) => traits.includes(trait))) found.add('asymmetry');
  }
  for (const { at, traits } of hitsOf(clause, usualWords)) enter(traits, isNegated(at));

  const levels = levelsOf(clause);
  const places = [
    ...placesIn(clause),
    // An arthrosis wears the cartilage off.
    ...(found.has('arthrosis') && found.has('cartilage') ? ['cartilage'] : []),
    // «Грыжа 5 мм, вызывает стеноз»: of the canal, when no foramen is named.
    ...(found.has('protrusion') && found.has('narrow') && !/отверсти|фораминальн|корешков/.test(clause)
      ? ['spinalcanal']
      : []),
    // The vesicles go with the gland.
    ...(clause.includes('простатэктоми') ? ['vesicles', 'capsule'] : []),
    ...(isOfBody(clause, found, levels) ? ['bone/vertebra'] : []),
  ];
  for (const trait of traitsOfSizes(places.length ? clause : `${subject} ${clause}`)) enter([trait], true);
  if (!found.size && !denied.size && (places.length ? GONE : REMOVED).test(clause)) {
    found.add('gone');
    if (side) for (const trait of ['asymmetry', 'shape']) found.add(trait);
    if (/агенези/.test(clause) || liesIn(places, ALWAYS_SEEN)) found.add('missing');
  }
  return {
    found,
    named,
    denied,
    general: GENERAL.test(clause),
    ofOthers: OTHERS.test(clause),
    places,
    side,
    ofBoth: BOTH.test(clause) || (LEFT.test(clause) && RIGHT.test(clause)),
    levels,
  };
}

/** «Грыжа 6 мм с компрессией корешка»: the root is not where the hernia lies. */
const CLAUSE_END = /,(?!\d)|;|:|\(|\)| но | однако | (?=со? [а-я]+(?:ией|нием) )/;

const ONLY_SIDE = /^(?:(?:больше|преимущественно|только|и) )?(?:справа|слева)$/;

/** Nobody means another ejection fraction, nor another volume. */
const withChamber = (text: string) =>
  text.replace(/^(фв|фракция выброса|кдо|ксо)(?! (?:лж|пж|лев|прав))(?![а-я])/, 'левый желудочек: $1');

/**
 * What is found in one structure tells of another as well: beside a pneumothorax the lung is not expanded. Traits that
 * are joined by "+" have to come together.
 */
const IMPLIED: [traits: string, place: string, impliedTrait: string, impliedPlace: string][] = [
  ['gas', 'pleura', 'collapse', 'lungs'],
  ['luxation', '', 'luxation', 'joint'],
  // Full vessels show in the lungs and their hila.
  ['congestion', '', 'disease', 'lungs/pattern'],
  ['congestion', '', 'wide', 'hila'],
  ['tight', '', 'displaced', 'roots'],
  ['discitis', '', 'signal', 'disc'],
  ['discitis', '', 'height', 'disc'],
  ['discitis', '', 'contour', 'bone/vertebra/endplates'],
  ['edema', 'pancreas', 'edema', 'fat'],
  ['large', 'heart', 'wide', 'heart'],
  ['wide', 'atria', 'large', 'heart'],
  // One of them: the brain's are wide on both sides.
  ['asymmetry', 'ventricle', 'large', 'heart'],
  ['large', 'prostate', 'large', 'prostate/transition'],
  // The brain leaves them more room.
  ['atrophy', '', 'wide', 'sulci'],
  // It grows from the nerve there.
  ['solid', 'ear/internal', 'thick', 'nerve/facial'],
  // What presses the chiasm fills the cistern below it.
  ['pressure', 'chiasm', 'narrow', 'cisterns/sellar'],
  ['mass', 'chiasm', 'narrow', 'cisterns/sellar'],
  // A large tumour widens the sella.
  ['large+mass', 'pituitary', 'wide', 'sella'],
  ['large+contour+mass', 'pituitary', 'narrow', 'cisterns/sellar'],
  // They lie in the hemispheres.
  ['lesion', 'deep', 'lesion', 'brain/lobes'],
  // The shifted brain narrows one of them.
  ['displaced', 'midline', 'asymmetry', 'ventricle/lateral'],
  ['displaced', 'midline', 'pressure', 'sulci'],
  ['clot', 'artery/carotid/common', 'clot', 'artery/bifurcation'],
  // Such an abscess fills the spaces of the neck.
  ['abscess', 'pharynx', 'fluid', 'neck'],
  ['abscess', 'pharynx/tonsils', 'fluid', 'neck'],
  ['wide', 'kidneys/system', 'wide', 'ureters'],
  ['invasion', 'vesicles', 'contour', 'capsule'],
  // «Анкилоза нет» rules out no other disease.
  ['ankylosis', '', 'disease', 'joint'],
  // A submucosal fibroid
  ['cavity', '', 'shape', 'uterus/cavity'],
];

const withImplied = (claim: Claim): Claim[] => [
  claim,
  ...IMPLIED.flatMap(([traits, place, impliedTrait, impliedPlace]) => {
    if (!traits.split('+').every((trait) => claim.found.has(trait)) || (place && !claim.places.includes(place)))
      return [];
    const found = new Set([impliedTrait]);
    return { ...claim, found, named: found, denied: new Set<string>(), general: false, places: [impliedPlace] };
  }),
];

const isEmpty = ({ found, denied, general }: Claim) => !found.size && !denied.size && !general;

const ONLY_LEVELS =
  /^(?:и )?(?:th|[clst])\d\d?(?:(?:-| и | )(?:th|[clst])\d\d?)*(?: (?:и|до|около) | )?[\d., ×-]*(?:мм)?$/;

/** «Метастазы L5 и S1», but not «листез L5 относительно S1» */
const withSacrum = (claim: Claim): Claim =>
  claim.places.includes('bone/vertebra') &&
  ['fracture', 'metastasis', 'destruction', 'mass'].some((trait) => claim.found.has(trait)) &&
  claim.levels.some((level) => /^s\d$/.test(level))
    ? { ...claim, places: [...claim.places, 'bone/sacrum'] }
    : claim;

/**
 * In «Печень, селезёнка и почки не увеличены, без образований» the first clause only names what the second speaks of,
 * and the last one goes on about the same.
 */
function claimsOf(sentence: string): Claim[] {
  const terms = withSharedNoun(
    withWholeTerms(withChamber(withShortUnits(dNum(sentence))).replace(/[«».!?]+(?=\s|$)|[«»]/g, ' ')),
  );
  const parts = terms.split(CLAUSE_END).flatMap((clause) => statementsOf(clause.trim().replace(/\s+/g, ' ')));
  const clauses = parts.map(({ text }) => text);
  const starts = denialStarts(parts);
  const sides = clauses.map(sideOf);
  /** «Правая почка 110 мм, не увеличена», «отёк мыщелка, слева»; but not «не увеличена, размер правой доли 145 мм». */
  const sideAt = (i: number) =>
    (new Set(sides.slice(0, i).filter(Boolean)).size < 2 && sides.slice(0, i + 1).findLast(Boolean)) ||
    sides[i] ||
    sides.find((_, at) => at > i && ONLY_SIDE.test(clauses[at]!)) ||
    '';
  const claims: Claim[] = [];
  let named = { places: [] as readonly string[], levels: [] as readonly string[] };
  let subject = '';
  clauses.forEach((clause, i) => {
    const claim = claimOf(clause, starts[i]!, subject);
    if (claim.places.length) subject = clause;
    const before = claims.at(-1);
    const goesOn = before && isEmpty(before);
    const isOfSegment = named.levels.some((level) => level.includes('-')) && !levelsBesideRoots(clause).length;
    named = {
      places: claim.places.length ? [...(goesOn ? named.places : []), ...claim.places] : named.places,
      levels: claim.levels.length && !isOfSegment ? [...(goesOn ? named.levels : []), ...claim.levels] : named.levels,
    };
    // «Протрузии C4-C5, C5-C6 до 3 мм», «…, C5-C6 без компрессии»
    const isNextLevel = before && !goesOn && ONLY_LEVELS.test(clause.replace(/ без .*/, ''));
    if (isNextLevel) claims.push({ ...before, levels: named.levels });
    if (!isNextLevel || !isEmpty(claim)) claims.push({ ...claim, ...named, side: sideAt(i) });
  });
  return claims
    .filter((claim) => !isEmpty(claim))
    .map(withSacrum)
    .flatMap(withImplied);
}

/** Of all sentences of a text. */
export const claimsIn = memoizeByText((text): readonly Claim[] => sentencesOf(text).flatMap(claimsOf));
