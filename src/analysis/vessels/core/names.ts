/** The names of tools, regions and vessels. */

export const TOOLS = {
  stenosis: 'Стеноз',
  aneurysm: 'Аневризма',
  length: 'Длина',
  wall: 'По стенке',
  evar: 'Стент',
  angle: 'Угол',
  quick: 'Стеноз',
  plaque: 'Плотность стенки',
  keep: 'Обрезать линию',
} as const;

/** The normal vessel that a stenosis is compared with: on both sides of it, before it, beyond it. */
export type Reference = 'both' | 'prox' | 'dist';

export const REFERENCE: Record<Reference, string> = {
  both: 'с обеих сторон',
  prox: 'выше по току крови',
  dist: 'ниже по току крови',
};

export const EVAR = { renal: 'Нижняя почечная', start: 'Начало аневризмы', bif: 'Бифуркация аорты' } as const;

export const GRAPHS = { dmean: 'Dср', dmin: 'Dmin', dmax: 'Dmax', area: 'S' } as const;

const AORTA = 'Аорта';
const BASILAR = 'Основная';
const INTERNAL_CAROTID = ['ВСА справа', 'ВСА слева'];
const COMMON_CAROTID = ['ОСА справа', 'ОСА слева'];
const VERTEBRAL = ['Позвоночная справа', 'Позвоночная слева'];
const CEREBRAL = ['СМА справа', 'СМА слева', 'ПМА справа', 'ПМА слева', 'ЗМА справа', 'ЗМА слева'];
const RENAL = ['Почечная справа', 'Почечная слева'];
const VISCERAL = ['Чревный ствол', 'ВБА', 'НБА'];
const ILIAC = ['Подвздошная справа', 'Подвздошная слева'];
const LEGS = [...ILIAC, 'Бедренная справа', 'Бедренная слева', 'Подколенная справа', 'Подколенная слева'];
const HEAD = [...INTERNAL_CAROTID, ...COMMON_CAROTID, ...VERTEBRAL, BASILAR, ...CEREBRAL];

/** The course of the blood in a region's vessels, by how they lie; nothing where that differs from vessel to vessel. */
export interface BloodFlow {
  upright?: 'up' | 'down';
  /** In vessels that run sideways it leaves the midline, which is the middle of pictures at least so many mm wide. */
  outwards?: number;
}

const WHOLE_HEAD_MM = 120;
const WHOLE_BODY_MM = 250;

interface Region {
  name: string;
  flow: BloodFlow;
  /** Which figure of a stenosis leads. */
  reference: Reference;
  /** Suggested for the vessels' names. */
  vessels: string[];
}

export const REGIONS = {
  free: { name: 'Любая', flow: {}, reference: 'both', vessels: [AORTA, ...HEAD, ...RENAL, ...VISCERAL, ...LEGS] },
  willis: {
    name: 'Виллизиев круг',
    flow: { upright: 'up', outwards: WHOLE_HEAD_MM },
    reference: 'prox',
    vessels: [...INTERNAL_CAROTID, ...CEREBRAL, BASILAR, ...VERTEBRAL],
  },
  carotid: {
    name: 'Сонные и позвоночные',
    flow: { upright: 'up' },
    reference: 'dist',
    vessels: [...COMMON_CAROTID, ...INTERNAL_CAROTID, 'НСА справа', 'НСА слева', ...VERTEBRAL],
  },
  renal: {
    name: 'Почечные',
    flow: { upright: 'down', outwards: WHOLE_BODY_MM },
    reference: 'both',
    vessels: [...RENAL, AORTA],
  },
  mesenteric: {
    name: 'Чревный ствол и брыжеечные',
    flow: { upright: 'down', outwards: WHOLE_BODY_MM },
    reference: 'both',
    vessels: [...VISCERAL, AORTA],
  },
  aorta: { name: 'Брюшная аорта: стент', flow: { upright: 'down' }, reference: 'both', vessels: [AORTA, ...ILIAC] },
  thoracic: { name: 'Грудная аорта', flow: {}, reference: 'both', vessels: [AORTA] },
  legs: { name: 'Артерии ног', flow: { upright: 'down' }, reference: 'both', vessels: LEGS },
  arms: {
    name: 'Артерии рук',
    flow: { outwards: WHOLE_BODY_MM },
    reference: 'both',
    vessels: ['Подключичная справа', 'Подключичная слева', 'Плечевая справа', 'Плечевая слева'],
  },
} satisfies Record<string, Region>;

export type RegionId = keyof typeof REGIONS;
