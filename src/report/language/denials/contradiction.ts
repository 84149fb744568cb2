/**
 * Whether two sentences of one report can't both be true. This is the one place that decides it, for the template's
 * sentences beside a finding, for its conclusion, and for what the doctor says anew.
 */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import type { SectionKind } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { factLevels, factText } from '../factText.ts';
import { distinct } from '../forms.ts';
import { type Claim, claimsIn, namesSide, sideOf } from './claims.ts';
import { traitsOfSizes } from './norms.ts';
import { saysNormal } from './ordinary.ts';
import { isOrgan, liesIn, placesIn } from './places.ts';

/** A sentence with the section that it stands in. */
export interface Statement {
  /** The section's title. */
  t: string;
  k?: SectionKind;
  text: string;
}

/** `unsure`: they may speak of different things, so the doctor has to look. */
export type Contradiction = 'sure' | 'unsure' | '';

interface Setting {
  places: readonly string[];
  side: Claim['side'];
  levels: readonly string[];
}

const settingOf = memoizeByText(
  (title): Setting => ({
    // «Тела позвонков и замыкательные пластинки» speaks of both.
    places: distinct([...title.split(' и ').flatMap(placesIn), ...placesIn(title)]),
    side: sideOf(low(title)),
    levels: factLevels(factText(title)),
  }),
);

const FIRST_OF_PART: Record<string, number> = { c: 0, t: 7, l: 19, s: 24 };

/** A vertebra reaches into the discs beside it; a pair is all between its two vertebrae. */
function stretchOf(level: string): [from: number, to: number] {
  const [upper, lower] = level.split('-').map((one) => FIRST_OF_PART[one[0]!]! + Number(one.slice(1)));
  return lower === undefined ? [upper! - 0.4, upper! + 0.4] : [upper! + 0.3, lower - 0.3];
}

const overlaps = (these: readonly string[], others: readonly string[]) =>
  these.map(stretchOf).some(([from, to]) => others.map(stretchOf).some((other) => from < other[1] && other[0] < to));

/** What a finding means in some structures: among the lymph nodes, «узел 22 мм» speaks of an enlarged one. */
const MEANS: [place: string, trait: string, also: string][] = [
  ['nodes', 'mass', 'large'],
  ['bone', 'metastasis', 'destruction'],
  ['sella', 'large', 'wide'],
  ['sella', 'displaced', 'shape'],
  ['pituitary', 'shape', 'contour'],
  ['stalk', 'mass', 'thick'],
  ['chiasm', 'mass', 'shape'],
  ['chiasm', 'thick', 'shape'],
  ['ventricle', 'tumour', 'shape'],
  ['orbit/eye', 'tear', 'shape'],
  ['orbit/walls', 'tear', 'shape'],
  ['orbit/walls', 'displaced', 'shape'],
  ['ear/inner', 'clot', 'signal'],
  ['orbit/muscles', 'mass', 'thick'],
  ['orbit/lacrimal', 'mass', 'large'],
  ['orbit/lacrimal', 'edema', 'large'],
  ['ear/middle', 'mass', 'fluid'],
  ['nose', 'edema', 'thick'],
  ['nose/turbinates', 'edema', 'large'],
  ['pharynx/nose', 'large', 'narrow'],
  ['pharynx/nose', 'polyp', 'narrow'],
  ['larynx', 'shape', 'asymmetry'],
  ['larynx', 'tumour', 'asymmetry'],
];

function foundAt(places: readonly string[], { found }: Claim): ReadonlySet<string> {
  const also = MEANS.filter(([place, trait]) => found.has(trait) && liesIn(places, [place]));
  return also.length ? new Set([...found, ...also.map(([, , trait]) => trait)]) : found;
}

const meets = (found: ReadonlySet<string>, denied: ReadonlySet<string>) =>
  [...denied].some((trait) => found.has(trait));

const onlyMeetsIn = (trait: string, { found }: Claim, { denied }: Claim): boolean =>
  meets(found, new Set([trait])) && ![...denied].some((one) => one !== trait && found.has(one));

const foundIn = (text: string): Set<string> => new Set(claimsIn(text).flatMap(({ found }) => [...found]));

/** Not only that something is normal, absent or was removed. */
export const statesFinding = (text: string): boolean =>
  claimsIn(text).some(({ found }) => found.size > 0 && (!found.has('gone') || found.has('missing')));

/** «Выпот» is another name of the section «Полость сустава», and says that there is one. */
export const isFindingItself = (name: string, title: string): boolean =>
  low(name) !== low(title) && statesFinding(name);

/** «Чрессфинктерный свищ» takes the place of «Определяется … свищевой ход». */
export const speaksOfSame = (said: string, sentence: string): boolean =>
  claimsIn(said).some((one) => claimsIn(sentence).some(({ named }) => meets(one.named, named)));

/** They say by themselves what they are about, so that «переломов нет» means every bone. */
const TELLING = ['fracture', 'cartilage', 'protrusion', 'fistula', 'necrosis', 'erosion', 'arthrosis', 'loose'];

const INTRACRANIAL = ['brain', 'deep', 'stem', 'cerebellum', 'ventricle', 'sulci', 'cisterns', 'midline'];

const OF_BONE = ['fracture', 'arthrosis', 'destruction', 'height', 'sclerosis'];

/** Of «Кости и мягкие ткани», «перелом L1» speaks of the bones. */
const placesUnder = ({ places }: Setting, { found, levels }: Claim): readonly string[] =>
  places.includes('bone') && (levels.length > 0 || OF_BONE.some((trait) => found.has(trait))) ? ['bone'] : places;

function compare(finding: Claim, at: Statement, denial: Claim, beside: Statement): Contradiction {
  if (denial.ofOthers) return '';
  const [here, there] = [settingOf(at.t), settingOf(beside.t)];
  const specific = meets(foundAt(finding.places.length ? finding.places : here.places, finding), denial.denied);
  if (
    !specific &&
    !(denial.general && finding.found.size && (!finding.found.has('gone') || finding.found.has('missing')))
  )
    return '';
  const sides = [finding.side || here.side, denial.side || there.side];
  // «Участок 22 мм. Справа головка не изменена»: the first may be on the left.
  if (sides[1] && sides[0] !== sides[1] && (sides[0] || denial.side)) return '';
  const levels = finding.levels.length ? finding.levels : here.levels;
  const deniedLevels = denial.levels.length ? denial.levels : there.levels;
  if (levels.length && deniedLevels.length && !overlaps(levels, deniedLevels)) return '';
  if (beside.k === 'concl') return 'sure';

  const places = finding.places.length ? finding.places : placesUnder(here, finding);
  const deniedPlaces = denial.places.length ? denial.places : there.places;
  // A haematoma is a haemorrhage wherever in the skull it lies.
  const bleeds = finding.found.has('bleeding') && denial.denied.has('bleeding');
  if (bleeds && (!places.length || liesIn(places, INTRACRANIAL))) return 'sure';
  const isTelling = TELLING.some((trait) => finding.found.has(trait) && denial.denied.has(trait));
  if (at.t === beside.t) {
    // «Хондромаляция надколенника», «его хрящ сохранён»
    if (isTelling && !denial.places.some(isOrgan)) return 'sure';
    if (!denial.places.length || liesIn(places, deniedPlaces)) return 'sure';
    return specific && (!finding.places.length || liesIn(deniedPlaces, places)) ? 'sure' : '';
  }
  // Erosions under «Костный мозг» are those of the joint surfaces.
  const isNamed = TELLING.some((trait) => finding.named.has(trait) && denial.denied.has(trait));
  if (isNamed && !at.k && !finding.places.length && ![...denial.places, ...there.places].some(isOrgan)) return 'sure';
  // «Аневризмы и мальформации» speaks of the whole study.
  if (!deniedPlaces.length) return specific && meets(foundIn(beside.t), denial.denied) ? 'sure' : '';
  // Nobody said in which zone of the prostate the cancer lies.
  const isLocated = liesIn(here.places, finding.places) && !liesIn(finding.places, here.places);
  if (specific && finding.found.has('cancer') && !isLocated && liesIn(deniedPlaces, finding.places)) return 'unsure';
  // That something is diseased, as scoliosis is, says nothing of another section.
  const isVague = !finding.places.length && !denial.general && onlyMeetsIn('disease', finding, denial);
  if (isVague) return '';
  const counts = (path: string) => isTelling || isOrgan(path);
  if (!liesIn((specific ? places : finding.places).filter(counts), deniedPlaces.filter(counts))) return '';
  return deniedLevels.length && !levels.length ? 'unsure' : 'sure';
}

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
  const claims = claimsIn(sentence.text);
  if (sentence.k) return sentence.k === 'concl' && claims.some(({ general }) => general);
  if (said.t !== sentence.t || !saysNormal(sentence.text)) return false;
  const named = placesIn(said.text).filter(isOrgan);
  return claims.some(({ places }) => {
    const organs = places.filter(isOrgan);
    return !organs.length || !named.length || liesIn(named, organs) || liesIn(organs, named);
  });
}

/** Under «Печень» a mere «190 мм» is the liver's. */
function claimsOf({ t, k, text }: Statement): readonly Claim[] {
  const whole = `${t} ${text}`;
  const isSize = !k && placesIn(text).length === 0 && traitsOfSizes(low(whole)).length > 0;
  return claimsIn(isSize ? whole : text);
}

/** «Не увеличена, размер правой доли 190 мм» */
export function contradictsItself(statement: Statement): boolean {
  const sizes = traitsOfSizes(low(`${statement.t} ${statement.text}`));
  const isDenied = (one: Claim, other: Claim) => sizes.some((trait) => one.found.has(trait) && other.denied.has(trait));
  const claims = sizes.length > 0 ? claimsOf(statement) : [];
  return claims.some((one) =>
    claims.some((other) => isDenied(one, other) && compare(one, statement, other, statement) === 'sure'),
  );
}

function worstOf(said: Statement, sentence: Statement): Contradiction {
  if (speaksOfGone(said, sentence)) return 'sure';
  let worst: Contradiction = mayBeFinding(said, sentence) ? 'unsure' : '';
  for (const one of claimsOf(said))
    for (const other of claimsOf(sentence))
      for (const verdict of [compare(one, said, other, sentence), compare(other, sentence, one, said)]) {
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

/** Whether the doctor takes back in a later sentence of a section what an earlier one says there. */
export function overrules(later: Statement, earlier: Statement): boolean {
  if (saysNormal(earlier.text)) return contradiction(later, earlier) === 'sure';
  // «Киста. Солидных образований нет, паренхима не изменена» goes on about the cyst.
  return claimsIn(earlier.text).some((finding) =>
    claimsIn(later.text).some(
      (denial) => meets(finding.named, denial.denied) && compare(finding, earlier, denial, later) === 'sure',
    ),
  );
}
