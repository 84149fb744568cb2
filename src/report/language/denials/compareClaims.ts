// no-i18n-file: words of Russian reports
/** Whether a finding of one sentence and a denial of another speak of the same thing, and so can't both be true. */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import type { SectionKind } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { factLevels, factText } from '../factText.ts';
import { distinct } from '../forms.ts';
import { type Claim, claimsIn, sideOf } from './claims.ts';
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

/** Titles of one template each, which say less than they mean there. */
const ONLY_HERE: Record<string, string[]> = {
  'Правый сустав': ['joint/jaw'],
  'Левый сустав': ['joint/jaw'],
  'Клетчаточные пространства и мышцы': ['fat', 'muscles', 'neck'],
};

export const settingOf = memoizeByText(
  (title): Setting => ({
    // «Тела позвонков и замыкательные пластинки» speaks of both.
    places: ONLY_HERE[title] ?? distinct([...title.split(' и ').flatMap(placesIn), ...placesIn(title)]),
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
  ['nodes', 'necrosis', 'large'],
  ['cerebellum', 'small', 'shape'],
  ['sulci', 'small', 'wide'],
  ['cavernous', 'solid', 'asymmetry'],
  ['orbit/eye', 'silicone', 'texture'],
  ['orbit/nerve', 'small', 'signal'],
  ['orbit/nerve', 'pressure', 'asymmetry'],
  ['nerve/facial', 'small', 'thick'],
  ['pharynx/tonsils', 'solid', 'large'],
  ['pharynx/tonsils', 'abscess', 'large'],
  ['pharynx/nose', 'solid', 'narrow'],
  ['pharynx/nose', 'solid', 'asymmetry'],
  ['larynx', 'solid', 'asymmetry'],
  ['neck', 'solid', 'asymmetry'],
  ['neck', 'abscess', 'asymmetry'],
  // What is pressed from outside is narrow inside.
  ['ventricle/aqueduct', 'pressure', 'narrow'],
  ['ventricle/lateral', 'pressure', 'asymmetry'],
  // Adhesions thicken it.
  ['pleura', 'disease', 'thick'],
  ['pleura', 'plaque', 'thick'],
  ['pleura', 'calcified', 'thick'],
  ['vein', 'pressure', 'narrow'],
  ['artery', 'pressure', 'narrow'],
  ['artery', 'large', 'wide'],
  ['trachea', 'pressure', 'narrow'],
  ['trachea', 'loose', 'narrow'],
  ['trachea', 'fluid', 'narrow'],
  ['cisterns', 'narrow', 'shape'],
  ['sulci', 'narrow', 'shape'],
  ['bone', 'metastasis', 'destruction'],
  ['bone', 'invasion', 'destruction'],
  ['implants', 'tear', 'silicone'],
  ['implants', 'silicone', 'tear'],
  // Blood takes the place of air.
  ['lungs', 'bleeding', 'uneven'],
  ['lungs', 'small', 'collapse'],
  ['lungs', 'pressure', 'collapse'],
  ['lungs', 'infarct', 'uneven'],
  ['heart', 'wide', 'large'],
  ['heart', 'protrusion', 'displaced'],
  ['septum', 'protrusion', 'displaced'],
  ['septum', 'shape', 'displaced'],
  ['hila', 'large', 'wide'],
  ['hila', 'edema', 'structure'],
  ['prostate/transition', 'tumour', 'large'],
  ['hila', 'mass', 'wide'],
  ['vesicles', 'wide', 'shape'],
  ['muscles', 'mass', 'asymmetry'],
  ...['liver', 'spleen', 'kidneys', 'pancreas'].flatMap((organ): [string, string, string][] => [
    [organ, 'tear', 'texture'],
    [organ, 'tear', 'contour'],
  ]),
  ['bone', 'fresh', 'edema'],
  ['bone', 'necrosis', 'shape'],
  ['roots', 'shape', 'asymmetry'],
  ['roots', 'edema', 'thick'],
  ['roots', 'tortuous', 'displaced'],
  ['spinalcanal', 'mass', 'narrow'],
  ['spinalcanal', 'blood', 'narrow'],
  ['sella', 'large', 'wide'],
  ['sella', 'displaced', 'shape'],
  ['pituitary', 'shape', 'contour'],
  ['pituitary/posterior', 'displaced', 'brightness'],
  ['pituitary', 'protrusion', 'contour'],
  ['nerve/facial', 'mass', 'thick'],
  ['joint/jaw', 'arthrosis', 'head'],
  ['stalk', 'mass', 'thick'],
  ['chiasm', 'mass', 'shape'],
  ['chiasm', 'thick', 'shape'],
  ['ventricle', 'solid', 'shape'],
  ['ventricle/fourth', 'narrow', 'shape'],
  ['orbit/eye', 'tear', 'shape'],
  ['orbit/walls', 'tear', 'shape'],
  ['orbit/walls', 'displaced', 'shape'],
  ['ear/inner', 'clot', 'signal'],
  ['ear/internal', 'wide', 'asymmetry'],
  ['orbit/muscles', 'mass', 'thick'],
  ['orbit/lacrimal', 'large', 'asymmetry'],
  ['orbit/lacrimal', 'mass', 'large'],
  ['orbit/lacrimal', 'edema', 'large'],
  ['ear/middle', 'mass', 'fluid'],
  ['nose', 'edema', 'thick'],
  ['nose', 'disease', 'aeration'],
  ['nose', 'anomaly', 'thick'],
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

export const meets = (found: ReadonlySet<string>, denied: ReadonlySet<string>) =>
  [...denied].some((trait) => found.has(trait));

const onlyMeetsIn = (trait: string, { found }: Claim, { denied }: Claim): boolean =>
  meets(found, new Set([trait])) && ![...denied].some((one) => one !== trait && found.has(one));

/** Something is there, and not only normal, absent or removed. */
export const isPresent = ({ found }: Claim): boolean => found.size > 0 && (!found.has('gone') || found.has('missing'));

export const foundIn = (text: string): Set<string> => new Set(claimsIn(text).flatMap(({ found }) => [...found]));

/** They say by themselves what they are about, so that «переломов нет» means every bone. */
const TELLING = [
  'luxation',
  'fracture',
  'destruction',
  'cartilage',
  'protrusion',
  'fistula',
  'necrosis',
  'erosion',
  'arthrosis',
  'loose',
];

const INTRACRANIAL = ['brain', 'deep', 'stem', 'cerebellum', 'ventricle', 'sulci', 'cisterns', 'midline'];

const OF_BONE = ['fracture', 'arthrosis', 'destruction', 'height', 'sclerosis'];

const IN_MARROW = ['edema', 'destruction', 'necrosis', 'metastasis'];

/** Of «Кости и мягкие ткани», «перелом L1» speaks of the bones. */
const placesUnder = ({ places }: Setting, { found, levels }: Claim): readonly string[] =>
  places.includes('bone') && (levels.length > 0 || OF_BONE.some((trait) => found.has(trait))) ? ['bone'] : places;

/** A finding beside a denial of such a finding, each with the structures and levels that it speaks of. */
interface Meeting {
  finding: Claim;
  denial: Claim;
  /** The sections that they stand in. */
  here: Setting;
  there: Setting;
  /** The denial names the very thing, and not only that all is normal. */
  specific: boolean;
  /** The finding's name tells what structure it is of. */
  isTelling: boolean;
  places: readonly string[];
  deniedPlaces: readonly string[];
}

/** «Участок 22 мм. Справа головка не изменена»: the first may be on the left. */
function mayShareSide({ finding, denial, here, there }: Meeting): boolean {
  // «Абсцесс справа без свищевого хода»: there is none at all.
  if (finding.found.has('fistula')) return true;
  const side = finding.side || (finding.ofBoth ? '' : here.side);
  const denied = denial.side || there.side;
  return !denied || side === denied || finding.ofBoth || (!side && !denial.side);
}

/** Under «Сегмент L4-L5», «секвестр за телом L5» is of that segment. */
const isWithinSegment = (levels: readonly string[], segment: readonly string[]): boolean =>
  levels.every((level) => segment.some((pair) => pair.split('-').includes(level)));

const levelsOf = ({ finding, denial, here, there }: Meeting) => ({
  levels: finding.levels.length && !isWithinSegment(finding.levels, here.levels) ? finding.levels : here.levels,
  deniedLevels: denial.levels.length ? denial.levels : there.levels,
});

function mayShareLevel(meeting: Meeting): boolean {
  const { levels, deniedLevels } = levelsOf(meeting);
  return !levels.length || !deniedLevels.length || overlaps(levels, deniedLevels);
}

/** A haematoma is a haemorrhage, and an acute infarct restricts the diffusion, wherever in the skull they lie. */
const isIntracranial = ({ finding, denial, places }: Meeting): boolean =>
  ['bleeding', 'diffusion'].some((trait) => finding.found.has(trait) && denial.denied.has(trait)) &&
  (!places.length || liesIn(places, INTRACRANIAL));

const isWithin = (parts: readonly string[], wholes: readonly string[]): boolean =>
  parts.length > 0 && parts.every((part) => liesIn([part], wholes));

/** What stands under a section for want of a better one: a hydronephrosis says nothing of the bladder's wall. */
const GUESTS: [section: string, guests: string[]][] = [
  ['bladder', ['kidneys', 'ureters']],
  ['peritoneum', ['pleura', 'pericardium']],
  ['brain', ['artery', 'vein', 'orbit', 'nose', 'bone/skull']],
];
const isGuest = ({ finding, here }: Meeting): boolean =>
  !finding.found.has('mass') &&
  GUESTS.some(([section, guests]) => here.places.includes(section) && isWithin(finding.places, guests));

function meetsInSection(meeting: Meeting): boolean {
  const { finding, denial, specific, isTelling, places, deniedPlaces } = meeting;
  // «Хондромаляция надколенника», «его хрящ сохранён»
  if (isTelling && !denial.places.some(isOrgan)) return true;
  if (!denial.places.length) return !isGuest(meeting);
  if (liesIn(places, deniedPlaces)) return true;
  return specific && (!finding.places.length || liesIn(deniedPlaces, places));
}

function meetsInOtherSection(meeting: Meeting, at: Statement, beside: Statement): Contradiction {
  const { finding, denial, here, there, specific, isTelling, places, deniedPlaces } = meeting;
  // Erosions under «Костный мозг» are those of the joint surfaces.
  const isNamed = TELLING.some((trait) => finding.named.has(trait) && denial.denied.has(trait));
  // «Без свищевого хода» leaves no «картина параректального свища».
  if (at.k && specific && finding.named.has('fistula')) return 'sure';
  if (isNamed && !at.k && !finding.places.length && ![...denial.places, ...there.places].some(isOrgan)) return 'sure';
  // «Аневризмы и мальформации» speaks of the whole study.
  if (!deniedPlaces.length) return specific && meets(foundIn(beside.t), denial.denied) ? 'sure' : '';
  // Nobody said in which zone of the prostate the cancer lies.
  const isLocated = liesIn(here.places, finding.places) && !liesIn(finding.places, here.places);
  const mayLieThere =
    !isLocated && liesIn(deniedPlaces, finding.places.filter(isOrgan)) && !liesIn(finding.places, deniedPlaces);
  if (specific && finding.found.has('cancer') && mayLieThere) return 'sure';
  // That something is diseased, as scoliosis is, says nothing of another section.
  const isVague = !finding.places.length && !denial.general && onlyMeetsIn('disease', finding, denial);
  if (isVague) return '';
  // The cervix has a section of its own, so that «Матка» speaks of the rest.
  const isApart =
    !denial.places.length &&
    !denial.general &&
    isWithin(finding.places, here.places) &&
    isWithin(here.places, there.places) &&
    !liesIn(there.places, here.places);
  if (isApart) return '';
  // «Клетчатка таза» speaks of all fat there.
  const isOfSoftTissue = finding.found.has('mass') && there.places.includes('soft');
  const isNamedThere = (path: string) =>
    (['fat', 'capsule'].includes(path) && there.places.includes(path)) ||
    (isOfSoftTissue && ['soft', 'muscles', 'fat', 'skin'].includes(path));
  // «Отёк надколенника» under the kneecap leaves no «отёка костного мозга нет» of all bones.
  const isOfMarrow =
    finding.places.every((path) => path.startsWith('bone')) &&
    IN_MARROW.some((trait) => finding.named.has(trait) && denial.denied.has(trait));
  const counts = (path: string) =>
    isTelling || isOrgan(path) || path === 'disc' || isNamedThere(path) || (path === 'bone' && isOfMarrow);
  if (!liesIn((specific ? places : finding.places).filter(counts), deniedPlaces.filter(counts))) return '';
  const { levels } = levelsOf(meeting);
  // «Сужение межпозвонковых отверстий» may be in any segment, and no report says that it is in none.
  return denial.levels.length && !levels.length ? 'unsure' : 'sure';
}

/** «Правый сустав» and «Левый сустав» in one form. */
const ofPair = (title: string) => title.replace(/^(?:Прав|Лев)(?=(?:ый|ая|ое) )/, '');

export function compareClaims(finding: Claim, at: Statement, denial: Claim, beside: Statement): Contradiction {
  if (denial.ofOthers) return '';
  const [here, there] = [settingOf(at.t), settingOf(beside.t)];
  const specific = meets(foundAt(finding.places.length ? finding.places : here.places, finding), denial.denied);
  if (!specific && !(denial.general && isPresent(finding))) return '';
  const meeting: Meeting = {
    finding,
    denial,
    here,
    there,
    specific,
    isTelling: TELLING.some((trait) => finding.found.has(trait) && denial.denied.has(trait)),
    places: finding.places.length ? finding.places : placesUnder(here, finding),
    deniedPlaces: denial.places.length ? denial.places : there.places,
  };
  if (!mayShareSide(meeting) || !mayShareLevel(meeting)) return '';
  if (beside.k === 'concl' || isIntracranial(meeting)) return 'sure';
  const isSameSection = finding.ofBoth || finding.side ? ofPair(at.t) === ofPair(beside.t) : at.t === beside.t;
  if (isSameSection) return meetsInSection(meeting) ? 'sure' : '';
  return meetsInOtherSection(meeting, at, beside);
}
