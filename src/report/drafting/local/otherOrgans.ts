// no-i18n-file: section titles and findings
/** What a study shows beside the organs of its template: a renal cyst by the spine, a fibroid in a CT of the abdomen. */
import type { SectionHeading } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { isOrgan, liesIn, placesIn } from '../../language/denials/places.ts';
import { factText } from '../../language/factText.ts';
import { isNamedByHeading, OTHERS } from '../sections.ts';

/** Their names mean nothing else anywhere, while a «ствол» may be a nerve's. */
const OF_TRUNK =
  /^(?:liver|gallbladder|bileducts|pancreas|spleen|adrenals|kidneys|ureters|bladder|stomach|esophagus|bowel|peritoneum|uterus|ovaries|vulva|prostate|vesicles|testes|breast|thyroid|salivary|lungs(?!\/pattern)|pleura|heart|nodes|nose|pituitary|joint\/(?:sacroiliac|jaw)|facets|sacralcanal|cord|disc)(?:\/|$)/;
const OF_BRAIN = /^(?:brain|deep|cerebellum)(?:$|\/(?!tonsils))/;
const VESSEL = /^(?:artery|vein)\//;
/** A malformation of the temporal lobe is the vessels', and a node beside an artery is not. */
const OF_VESSEL =
  /мальформ|(?<![а-я])авм(?![а-я])|ангиом|аневризм|каверном|аномали|фистул|стеноз|окклюз|тромб|извит|(?:гипо|а)плази|диссекц|атероскл|расширен|эктази/;

/** These lie in every region, or only look like an organ's name. */
const ANYWHERE =
  /^(?:bone|muscles|ligament|meniscus|labrum|fascia|hoffa|nerve|soft|atlas|clivus)(?:\/|$)|^(?:artery|vein|vein\/varices|artery\/(?:bifurcation|popliteal|femoral|crural))$|^prostate\/./;

const SPINAL_DISC = /(?:грыж|протрузи|экструзи)[а-я]* (?:[а-я]+ )*(?:диск|[clst]\d)|остеохондроз(?! рассек)/;

/** The liver's lobes are the right and the left one. */
const LOBE_OF_LUNG = /(?<![а-я])(?:верхн|нижн)[а-я]+ дол(?:я|и|е|ю|ей|ях)(?![а-я])/;

/** Where an organ without a section of its own is described. */
const STANDS_WITH: Record<string, readonly string[]> = {
  deep: ['brain'],
  cerebellum: ['brain'],
  pituitary: ['sella', 'stalk'],
  heart: ['pericardium'],
  ureters: ['kidneys'],
  bileducts: ['gallbladder', 'liver'],
  gallbladder: ['bileducts'],
  esophagus: ['mediastinum', 'stomach'],
  stomach: ['bowel'],
  vesicles: ['prostate'],
  breast: ['implants'],
  joint: ['bone/sacrum'],
  facets: ['bone/vertebra'],
  sacralcanal: ['bone/vertebra', 'foramina'],
  cord: ['magnum', 'spinalcanal'],
  disc: ['bone/vertebra', 'spinalcanal'],
};

/** Titles that take in more than they name. */
const TAKES_IN: [RegExp, string[]][] = [
  [/сосуд(?!ист)/, ['artery', 'vein']],
  [/средостени/, ['artery/aorta', 'nodes']],
  [/кости и мягк/, ['breast']],
  [/^кости таза/, ['joint/sacroiliac']],
  [/^кости(?! черепа)/, ['facets', 'sacralcanal', 'cord', 'disc']],
  [/(?<!паравертебральные )мягкие ткани$/, ['nodes']],
  [
    /живот/,
    [
      'liver',
      'gallbladder',
      'bileducts',
      'pancreas',
      'spleen',
      'adrenals',
      'kidneys',
      'stomach',
      'bowel',
      'peritoneum',
    ],
  ],
];

function organsIn(text: string): string[] {
  const said = low(text);
  // A goitre behind the sternum is the mediastinum's.
  const isNeither = (place: string) => ANYWHERE.test(place) || (place === 'thyroid' && said.includes('загрудин'));
  return [
    ...placesIn(text).filter((place) => isOrgan(place) && !isNeither(place)),
    ...(SPINAL_DISC.test(factText(text)) ? ['disc'] : []),
    ...(said.includes('сакроиле') ? ['joint/sacroiliac'] : []),
    ...(LOBE_OF_LUNG.test(said) ? ['lungs'] : []),
  ];
}

export interface OtherOrgans {
  /** A text speaks only of organs that no section describes, by names that mean nothing else. */
  isNamed(text: string): boolean;
  /** It may speak of one. That decides where no section knows its words. */
  isHinted(text: string): boolean;
}

export function otherOrgans(sections: readonly (SectionHeading & { x?: string })[]): OtherOrgans {
  const described = sections.flatMap(({ t, k, aliases = [], x = '', hint = '' }) => {
    if (k || isNamedByHeading(t) || t === OTHERS) return [];
    const places = [t, ...aliases, hint, ...x.split(/(?<=[.;])\s+/)].flatMap(placesIn).filter((one) => one !== 'soft');
    return [...places, ...TAKES_IN.flatMap(([title, organs]) => (title.test(low(t)) ? organs : []))];
  });
  function isDescribed(place: string): boolean {
    const [whole] = place.split('/') as [string];
    // An orbit's wall stands with its fat, but no sigmoid colon with the rectum.
    const wholes = /^(?:bowel|artery|vein)\//.test(place) ? [place] : [whole, ...(STANDS_WITH[whole] ?? [])];
    return liesIn([place], described) || liesIn(described, wholes);
  }
  const isElsewhere = (organs: string[]) => organs.length > 0 && !organs.some(isDescribed);
  return {
    isNamed(text) {
      const organs = organsIn(text);
      const ofHead = OF_VESSEL.test(low(text)) ? VESSEL : OF_BRAIN;
      return isElsewhere(organs) && organs.some((place) => OF_TRUNK.test(place) || ofHead.test(place));
    },
    isHinted: (text) => isElsewhere(organsIn(text)),
  };
}
