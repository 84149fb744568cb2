// no-i18n-file: section titles and spoken Russian
/** Findings of spine, joints and limbs that stand in one section by their name alone, wherever else such words occur. */
import { POSTERIOR_ELEMENTS, VERTEBRAL_BODIES } from '../sections.ts';

interface Rule {
  says: RegExp;
  /** The first of these that the template has. */
  to: string[];
  /** Only for templates with this section. */
  beside?: string;
}

const RULES: Rule[] = [
  { says: /^кпс /, to: ['Суставные щели и поверхности'] },
  { says: /(?:триггерн|щелкающ)[а-я]+ пал/, to: ['Сухожилия'] },
  { says: /ульнокарпальн|импакшн|импакцион/, to: ['Кости'] },
  { says: /^(?:[а-я]+ )?невром/, to: ['Мягкие ткани'], beside: 'Подошвенный апоневроз' },
  { says: /тарзальн[а-я]+ синус|синус[а-я]* (?:тарзи|предплюсны)|ладонн[а-я]+ апоневроз/, to: ['Мягкие ткани'] },
  { says: /(?:поперечн|остист|суставн)[а-я]+ отростк/, to: [POSTERIOR_ELEMENTS] },
  { says: /кифотизаци/, to: ['Ось и нумерация позвонков'] },
  { says: /гиперпресс/, to: ['Надколенник и разгибательный аппарат'] },
  { says: /^(?:[а-я]+ )?кальцинат/, to: ['Вращательная манжета'] },
  {
    says: /(?:жидкост|скоплени)[а-я]* (?:[а-я]+ )?между (?:[а-я]+ )?мышц/,
    to: ['Фасции и подкожная клетчатка', 'Мышцы и фасции'],
  },
  { says: /^(?:[а-я]+ )?капсулит/, to: ['Суставная губа и капсула', 'Капсула и связки'] },
  // «Отёк латерального мыщелка», «ушиб задних отделов большеберцовой кости»
  {
    says: /^(?!.*(?:хрящ|клетчат|мышц|ткан|связ|сухожил|гофф|жиров|позвон))(?:[а-я-]+ )?(?:отек|ушиб|контузи)[а-я]* .*(?:мыщел|кост[ией]|плато|бугорк|лодыж|вертел[ае]?(?![а-я]))/,
    to: ['Кости'],
  },
  {
    says: /^(?:[а-я]+ )?(?:платибази|базилярн|ассимиляци|инвагинаци)/,
    to: ['Костные структуры'],
    beside: 'Спинной мозг',
  },
  { says: /^(?:[а-я]+ )?(?:тендовагинит|тен(?:до|о)синовит)/, to: ['Сухожилия'] },
  { says: /^(?:[а-я]+ )?(?:остео|поли|моно)?артр(?:оз|ит)/, to: ['Суставы'] },
  // Of the muscle, and not of its tendon
  {
    says: /^(?:[а-я]+ )?(?:атрофи|жиров[а-я]+ (?:дистроф|инфильтр|дегенер|замещ|перестр|атроф))/,
    to: ['Мягкие ткани'],
    beside: 'Полость сустава',
  },
  { says: /(?:медиальн|латеральн|внутренн|наружн)[а-я]+ связк/, to: ['Коллатеральные связки'] },
  { says: /^(?:(?:[а-я]+ые|единичн[а-я]+) )?остеофит/, to: ['Суставные щели и поверхности', 'Кости'] },
  { says: /^(?:(?:[а-я]+ые|единичн[а-я]+) )?субхондральн[а-я]+ (?:кист|склероз)/, to: ['Кости'] },
  // The joint of the two upper vertebrae, and the dens in it
  {
    says: /крювелье|(?:^| )зуб(?:а|е|овидн)|(?:вывих|дислокаци|смещени)[а-я]* c1(?![-\d])/,
    to: ['Краниовертебральный переход'],
    beside: VERTEBRAL_BODIES,
  },
];

/** Where both legs have a section for each part. */
const LEG_MUSCLES: [RegExp, part: string][] = [
  [/икронож|камбалов|подошвенн[а-я]+ мышц|больше-?берцов|мало-?берцов/, 'Мышцы голеней'],
  [
    /двуглав|бицепс|чет[иы]р[её]хглав|квадрицепс|широк[а-я]+|портняжн|полусухож|полупереп|приводящ|прям[а-я]+ (?:мышц|бедр)|тонк[а-я]+ мышц/,
    'Мышцы бёдер',
  ],
  [/ягодичн|грушевидн|подвздошно|запирательн/, 'Мышцы тазового пояса'],
];

/** −1 for a phrase that no such rule knows. `index` finds the section with a title. */
export function limbSection(facts: string, index: (title: string) => number, before = ''): number {
  // «Артроз акромиально-ключичного сустава», «остеофиты до 4 мм»
  if (/ сустав$/i.test(before) && /остеофит|субхондральн/.test(facts)) return -1;
  const ofLeg = LEG_MUSCLES.filter(([muscle, part]) => index(part) >= 0 && muscle.test(facts));
  if (ofLeg.length === 1 && !/кост/.test(facts)) return index(ofLeg[0]![1]);
  for (const { says, to, beside } of RULES) {
    const at = to.map(index).find((one) => one >= 0);
    if (at !== undefined && says.test(facts) && (!beside || index(beside) >= 0)) return at;
  }
  return -1;
}
