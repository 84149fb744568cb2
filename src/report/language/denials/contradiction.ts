/**
 * Whether two sentences of one report can't both be true. This is the one place that decides it, for the template's
 * sentences beside a finding, for its conclusion, and for what the doctor says anew.
 */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import { low } from '../../../base/wordEdges.ts';
import { isGrade, isOpinion } from '../qualifying.ts';
import { type Claim, claimsIn, namesSide } from './claims.ts';
import {
  type Contradiction,
  compareClaims,
  foundIn,
  isPresent,
  meets,
  type Statement,
  settingOf,
} from './compareClaims.ts';
import { traitsOfSizes } from './norms.ts';
import { saysNormal } from './ordinary.ts';
import { isOrgan, liesIn, placesIn } from './places.ts';

export type { Contradiction, Statement };

/** Not only that something is normal, absent or was removed. */
export const statesFinding = (text: string): boolean => claimsIn(text).some(isPresent);

/** «Выпот» is another name of the section «Полость сустава», and says that there is one. */
export const isFindingItself = (name: string, title: string): boolean =>
  low(name) !== low(title) && statesFinding(name);

/** «Чрессфинктерный свищ» takes the place of «Определяется … свищевой ход». */
export const speaksOfSame = (said: string, sentence: string): boolean =>
  claimsIn(said).some((one) => claimsIn(sentence).some(({ named }) => meets(one.named, named)));

/** «Состояние после холецистэктомии» leaves nothing to say of the gall bladder. */
function speaksOfGone(said: Statement, sentence: Statement): boolean {
  if (sentence.k) return false;
  const named = placesIn(sentence.text);
  const here = settingOf(said.t).places;
  const places = named.length ? named : settingOf(sentence.t).places;
  const text = low(`${sentence.t} ${sentence.text}`);
  return claimsIn(said.text).some((claim) => {
    if (!claim.found.has('gone') || (claim.side && !namesSide(text, claim.side))) return false;
    const gone = claim.places.length ? claim.places : here;
    // With its organ all that its section says is gone.
    return liesIn(places, gone) || (said.t === sentence.t && liesIn(here, gone));
  });
}

/**
 * A remark in words that are not known may be a finding. Then nothing tells whether the conclusion holds that all is
 * normal, nor what its section says of the same structure.
 */
function mayBeFinding(said: Statement, sentence: Statement): boolean {
  if (said.k || foundIn(said.text).size > 0 || saysNormal(said.text)) return false;
  if (isGrade(low(said.text)) || isOpinion(low(said.text))) return false;
  const claims = claimsIn(sentence.text);
  if (sentence.k) return sentence.k === 'concl' && claims.some(({ general }) => general);
  if (said.t !== sentence.t || !saysNormal(sentence.text)) return false;
  const named = placesIn(said.text).filter(isOrgan);
  return claims.some(({ places }) => {
    const organs = places.filter(isOrgan);
    return !organs.length || !named.length || liesIn(named, organs) || liesIn(organs, named);
  });
}

/** Under «Правый желудочек» a mere «ФВ 38 %» is the right one's. */
const withChamber = ({ t, text }: Statement): string =>
  t === 'Правый желудочек'
    ? text.replace(/^(?:ФВ|Фракция выброса|КДО|КСО)(?= \d)/i, /* no-i18n */ '$& правого желудочка')
    : text;

const REACHES = /^(.+?) (?:распространя|враста|прораста|вда[её]тся|выход)/i; // no-i18n

/** «Аденома распространяется в кавернозный синус» lies in the pituitary, whose section it stands in. */
const growsFromHere = (text: string): boolean => {
  const start = REACHES.exec(text)?.[1];
  return start !== undefined && placesIn(start).length === 0 && foundIn(start).size > 0;
};

/** Under «Печень» a mere «190 мм» is the liver's. */
function claimsOf(statement: Statement): readonly Claim[] {
  const { t, k } = statement;
  const text = withChamber(statement);
  const whole = `${t} ${text}`;
  const claims = claimsIn(text);
  const isSize = !k && claims.every(({ places }) => !places.length) && traitsOfSizes(low(whole)).length > 0;
  return isSize || (!k && growsFromHere(text)) ? claimsIn(whole) : claims;
}

/** «Не увеличена, размер правой доли 190 мм» */
export function contradictsItself(statement: Statement): boolean {
  const sizes = traitsOfSizes(low(`${statement.t} ${statement.text}`));
  const isDenied = (one: Claim, other: Claim) => sizes.some((trait) => one.found.has(trait) && other.denied.has(trait));
  const claims = sizes.length > 0 ? claimsOf(statement) : [];
  return claims.some((one) =>
    claims.some((other) => isDenied(one, other) && compareClaims(one, statement, other, statement) === 'sure'),
  );
}

function worstOf(said: Statement, sentence: Statement): Contradiction {
  if (speaksOfGone(said, sentence)) return 'sure';
  let worst: Contradiction = mayBeFinding(said, sentence) ? 'unsure' : '';
  for (const one of claimsOf(said))
    for (const other of claimsOf(sentence))
      for (const verdict of [compareClaims(one, said, other, sentence), compareClaims(other, sentence, one, said)]) {
        if (verdict === 'sure') return verdict;
        worst ||= verdict;
      }
  return worst;
}

/** The panel asks anew after every key, almost always about the same pairs. */
const ofPair = memoizeByText((pair) => worstOf(...(JSON.parse(pair) as [Statement, Statement])));

/** Whether `said`, in one direction or the other, can't stand beside `sentence`. */
export const contradiction = (said: Statement, sentence: Statement): Contradiction =>
  ofPair(JSON.stringify([said, sentence].map(({ t, k, text }) => ({ t, k, text }))));

/** What a finding may bring along: «грыжа, секвестра нет» denies no hernia. */
const COMPLICATION =
  /рецидив|вывих|вклинен|продолженн|остаточн[а-я]* (?:ткан|опухол)|секвестр|отрывн|разрыв[а-я]* кист|кров[ьи] в|ниш[аи] в|анкилоз|околосуставн|(?:перивентрикуляр|юкстакортикаль|(?:инфра|суб)тенториаль)н/;

const deniesComplication = (later: string, earlier: string): boolean => {
  const named = COMPLICATION.exec(low(later))?.[0];
  return named !== undefined && !low(earlier).includes(named.slice(0, 6));
};

/** «Острой патологии нет» leaves room for an old one. */
const NOTHING_ACUTE = /^(?:признаков )?остр(?:ых|ой) (?:изменений|патологии) /;

const PART = /(передн|задн)[а-я]+ (рог|корн|корен|губ|отдел|трет)/;
/** «Задний рог разорван, передний цел» */
function areApart(one: string, other: string): boolean {
  const [first, second] = [one, other].map((text) => PART.exec(low(text)));
  if (first && second) return first[1] !== second[1] && first[2] === second[2];
  // «Разрыв синдесмоза», «медиальные связки целы»
  const [, aside, or] =
    /(медиальн|латеральн|внутренн|наружн)[а-я]+ связ|связ[а-я]+ (медиальн|латеральн)/.exec(low(one)) ?? [];
  return Boolean(aside || or) && !low(other).includes(aside ?? or!);
}

/** «Менингит, вентрикулита нет»: they share no more than being an illness. */
function deniesOtherIllness(later: string, earlier: string, shared: readonly string[]): boolean {
  const illness = /[а-я]{4,}(?:ит|оз|пати)(?=(?:а|ов|ии|ий)(?![а-я]))/.exec(low(later))?.[0];
  return shared.every((trait) => trait === 'disease') && !!illness && !low(earlier).includes(illness.slice(0, 5));
}

/** Whether the doctor takes back in a later sentence of a section what an earlier one says there. */
export function overrules(later: Statement, earlier: Statement): boolean {
  if (saysNormal(earlier.text))
    return !NOTHING_ACUTE.test(low(earlier.text)) && contradiction(later, earlier) === 'sure';
  if (deniesComplication(later.text, earlier.text) || areApart(later.text, earlier.text)) return false;
  // «Киста. Солидных образований нет, паренхима не изменена» goes on about the cyst, and «почечные артерии проходимы»
  // says nothing of the aorta's thrombus. «Печень без кист» speaks of the whole section.
  const here = settingOf(later.t).places;
  return claimsIn(earlier.text).some((finding) =>
    claimsIn(later.text).some(
      (denial) =>
        (finding.places.length > 0 || denial.places.filter(isOrgan).every((place) => liesIn(here, [place]))) &&
        meets(finding.named, denial.denied) &&
        !deniesOtherIllness(
          later.text,
          earlier.text,
          [...finding.named].filter((trait) => denial.denied.has(trait)),
        ) &&
        compareClaims(finding, earlier, denial, later) === 'sure',
    ),
  );
}
