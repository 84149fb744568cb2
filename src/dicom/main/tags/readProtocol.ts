/*
 * Turns the header of one image into labelled rows for the doctor. readProtocol opens the header
 * once, wraps it in scanValues and hands that lookup to one function per section, so the rows come
 * out in the order of those calls. Each function starts a collector with section, fills it through
 * add, text and number, and returns its rows; values that come out empty are dropped on the way
 * in, so the callers seldom test for them. The number of slices and the b-values come from the
 * caller.
 */
import type { ProtocolRow } from '../../../base/records/headers.ts';
import { openDataSet } from '../../file/dataSet.ts';
import { tesla } from '../../header/fieldStrength.ts';
import { decoded, OPTIONS, SEQUENCES, VARIANTS } from './scanCodes.ts';
import { nice, numberOf, type ScanValues, scanValues } from './scanValues.ts';

/** What only the page knows: the series around the image. */
export interface SeriesFacts {
  /**
   * Zero leaves the row out.
   */
  slices: number;
  /**
   * An empty list leaves the row out; a list with only 0 still gives one.
   */
  bValues: number[];
}

/** A value with its unit. */
const UNITS = {
  tesla: (value: string) => `${value} Тл`,
  megahertz: (value: string) => `${value} МГц`,
  kilovolts: (value: string) => `${value} кВ`,
  milliamperes: (value: string) => `${value} мА`,
  exposure: (value: string) => `${value} мАс`,
  milliseconds: (value: string) => `${value} мс`,
  seconds: (value: string) => `${value} с`,
  minutes: (value: string) => `${value} мин`,
  millimetres: (value: string) => `${value} мм`,
  centimetres: (value: string) => `${value} см`,
  millilitres: (value: string) => `${value} мл`,
  milligrays: (value: string) => `${value} мГр`,
  bandwidth: (value: string) => `${value} Гц/пиксель`,
  pulse: (value: string) => `${value} уд/мин`,
  diffusion: (value: string) => `${value} с/мм²`,
  absorption: (value: string) => `${value} Вт/кг`,
  fieldChange: (value: string) => `${value} Тл/с`,
  percent: (value: string) => `${value} %`,
  degrees: (value: string) => `${value} °`,
};
/**
 * Taken from the table's own keys, so a misspelt unit in a call fails the type check.
 */
type Unit = keyof typeof UNITS;

/** The parameters of a scan as the doctor reads them, in sections; what the file doesn't tell is left out. */
export async function readProtocol(bytes: Uint8Array, series: SeriesFacts): Promise<ProtocolRow[]> {
  const values = scanValues(await openDataSet(bytes, 'header'));
  // Chooses the heading of the sequence section and whether the tube section is there at all; the
  // other sections run for both kinds of scan.
  const isCt = values.get('0008,0060') === 'CT';
  return [
    ...scanner(values),
    ...sequence(values, isCt ? 'Серия' : 'Последовательность'),
    ...(isCt ? tube(values) : []),
    ...timing(values),
    ...geometry(values, series.slices),
    ...acceleration(values),
    ...diffusion(values, series.bValues),
    ...contrast(values),
    ...safety(values),
  ];
}

/** Collects the rows of one section. */
function section(name: string, { get }: ScanValues) {
  // The callers take this array out before they add anything. They see the later rows because the
  // functions below push into this same array, which must therefore not be replaced.
  const rows: ProtocolRow[] = [];
  const put = (value: string, row: ProtocolRow) => {
    // A calculation without a result arrives as the text "NaN" and is dropped like an empty value.
    if (value && value !== 'NaN') rows.push(row);
  };
  // The check in put gets the bare value, not the one with its unit: an empty value would
  // otherwise pass as " мм".
  const add = (label: string, value: string, unit?: Unit) =>
    put(value, { section: name, label, value: unit ? UNITS[unit](value) : value });
  return {
    rows,
    add,
    // Takes a tag, not a value. A text that is no single number stays as it is and still gets the
    // unit.
    number: (label: string, tag: string, unit?: Unit) => add(label, nice(get(tag)), unit),
    /** A text of the file as it stands there. */
    text: (label: string, value: string) => put(value, { section: name, label, value, recorded: true }),
  };
}

/**
 * Only opens the way to the private elements: owned still compares the name of their owner, so a
 * match here shows nothing by itself.
 */
const isGe = ({ get }: ScanValues) => /GE/i.test(get('0008,0070'));
const isSiemens = ({ get }: ScanValues) => /SIEMENS/i.test(get('0008,0070'));

function scanner(values: ScanValues): ProtocolRow[] {
  const { rows, add, text, number } = section('Аппарат', values);
  const { get } = values;
  text('Производитель', get('0008,0070'));
  text('Модель', get('0008,1090'));
  const field = numberOf(get('0018,0087'));
  // A missing field must become an empty text before tesla, which works on a number.
  add('Поле', field === undefined ? '' : nice(tesla(field)), 'tesla');
  text('Версия ПО', get('0018,1020'));
  text('Ядро', get('0018,0085'));
  number('Частота', '0018,0084', 'megahertz');
  text('Приёмная катушка', get('0018,1250'));
  text('Передающая катушка', get('0018,1251'));
  return rows;
}

function sequence(values: ScanValues, name: string): ProtocolRow[] {
  const { rows, add, text } = section(name, values);
  const { get, owned } = values;
  text('Серия', get('0008,103E'));
  text('Протокол', get('0018,1030'));
  // The first of the two elements that has a text wins.
  text('Название последовательности', get('0018,9005') || get('0018,0024'));
  if (isGe(values))
    text('Импульсная последовательность GE', owned('0019,109C', 'GEMS_ACQU') || owned('0019,109E', 'GEMS_ACQU'));
  // Here and in the next two rows, decoded gives an empty text when no code has a meaning worth
  // telling, and the row falls away.
  add('Тип', decoded(get('0018,0020'), SEQUENCES));
  add('Вариант', decoded(get('0018,0021'), VARIANTS));
  add('Опции', decoded(get('0018,0022'), OPTIONS));
  text('Сбор', get('0018,0023'));
  text('Тип изображения', get('0008,0008').replaceAll('\\', ' \\ '));
  return rows;
}

function tube(values: ScanValues): ProtocolRow[] {
  const { rows, text, number } = section('Сканирование', values);
  number('Напряжение', '0018,0060', 'kilovolts');
  number('Ток трубки', '0018,1151', 'milliamperes');
  number('Экспозиция', '0018,1152', 'exposure');
  number('Время экспозиции', '0018,1150', 'milliseconds');
  number('Время оборота', '0018,9305', 'seconds');
  number('Питч', '0018,9311');
  number('Коллимация', '0018,9307', 'millimetres');
  text('Ядро реконструкции', values.get('0018,1210').replaceAll('\\', ' '));
  number('Поле реконструкции', '0018,1100', 'millimetres');
  number('CTDIvol', '0018,9345', 'milligrays');
  number('Фаза R-R', '0020,9241', 'percent');
  number('Высота стола', '0018,1130', 'millimetres');
  return rows;
}

function timing(values: ScanValues): ProtocolRow[] {
  const { rows, add, text, number } = section('Время и контраст', values);
  const { get, owned } = values;
  number('TR', '0018,0080', 'milliseconds');
  // Chooses between two tags, since number does the lookup itself; 9082 counts only where 0081 is
  // empty.
  number('TE', get('0018,0081') ? '0018,0081' : '0018,9082', 'milliseconds');
  number('TI', '0018,0082', 'milliseconds');
  number('Flip Angle', '0018,1314', 'degrees');
  text('ETL (эхо-цепочка)', get('0018,0091'));
  text('Номер эха', get('0018,0086'));
  number('NEX', '0018,0083');
  number('Полоса', '0018,0095', 'bandwidth');
  number('Trigger Delay', '0018,1060', 'milliseconds');
  const pulse = get('0018,1088');
  // A missing pulse gives undefined, which is not greater than 0, so it is left out just like a
  // pulse of 0.
  if (numberOf(pulse)! > 0) add('ЧСС', pulse, 'pulse');
  add('Время сбора', minutes(duration(values)), 'minutes');
  // "TA 01:54" becomes "01:54".
  if (isSiemens(values)) text('Время сбора', owned('0051,100A', 'SIEMENS').replace(/^\s*TA\s*/, ''));
  return rows;
}

/** Seconds. */
function duration(values: ScanValues): number {
  // The standard element wins, even with 0. Otherwise a GE file is asked for its private one, in
  // microseconds: 125000000 gives 125 s. "FL" is the type to read it by when the file names none.
  // Without any duration the result is 0, for which minutes gives an empty text.
  const seconds = numberOf(values.get('0018,9073'));
  if (seconds !== undefined || !isGe(values)) return seconds ?? 0;
  return (numberOf(values.owned('0019,105A', 'GEMS_ACQU', 'FL')) ?? 0) / 1e6;
}

function minutes(seconds: number): string {
  // Rounds before it splits: 119.7 becomes 120 and then "2:00", where rounding only the rest would
  // give "1:60".
  const whole = Math.round(seconds);
  return whole > 0 ? `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}` : '';
}

const PHASE_DIRECTIONS: Record<string, string> = { ROW: 'по горизонтали (ROW)', COL: 'по вертикали (COL)' };

function geometry(values: ScanValues, slices: number): ProtocolRow[] {
  const { rows, add, text, number } = section('Геометрия', values);
  const { get } = values;
  const thickness = numberOf(get('0018,0050'));
  const step = numberOf(get('0018,0088'));
  const height = numberOf(get('0028,0010'));
  const width = numberOf(get('0028,0011'));
  number('Толщина среза', '0018,0050', 'millimetres');
  number('Шаг между срезами', '0018,0088', 'millimetres');
  // Both values are needed: without a thickness the gap is minus infinity, without a step it is
  // not above zero. The limit ignores differences of rounding: 5.5 − 5 gives a row, 5.004 − 5
  // doesn't.
  const gap = (step ?? 0) - (thickness ?? Number.POSITIVE_INFINITY);
  if (gap > 0.005) add('Промежуток (Spacing)', nice(gap), 'millimetres');
  if (slices) add('Срезов в серии', String(slices));
  // The element has four places, with zeros in those not used: "0\256\192\0" becomes "256 × 192".
  // An empty element turns into a single 0 and leaves no row.
  const matrix = get('0018,1310').split('\\').map(Number);
  add('Матрица сбора', matrix.filter(Boolean).join(' × '));
  if (height) add('Матрица изображения', `${width} × ${height}`);
  const direction = get('0018,1312');
  if (PHASE_DIRECTIONS[direction]) add('Направление фазы', PHASE_DIRECTIONS[direction]);
  else text('Направление фазы', direction);
  number('Выборка по фазе', '0018,0093', 'percent');
  number('Phase FOV', '0018,0094', 'percent');
  // The file gives the distance between rows first, then that between columns; the rows below show
  // the width first, so the two change places.
  const [down, across] = get('0028,0030').split('\\').map(numberOf);
  if (down !== undefined && across !== undefined) {
    const pixel = `${nice(across)} × ${nice(down)}`;
    add('Размер пикселя', pixel, 'millimetres');
    // Millimetres over ten are centimetres: 0.4688 × 512 / 10 is 24.003, shown as 24.
    if (height && width)
      add('FOV', `${nice((across * width) / 10, 1)} × ${nice((down * height) / 10, 1)}`, 'centimetres');
    if (thickness) add('Воксель', `${pixel} × ${nice(thickness)}`, 'millimetres');
  }
  text('Положение пациента', get('0018,5100'));
  return rows;
}

function acceleration(values: ScanValues): ProtocolRow[] {
  const { rows, add, text, number } = section('Ускорение', values);
  const { get, owned } = values;
  // The standard has the flag in 9077 and the technique in 9078; a flag in the technique's place counts too.
  const isFlagMisplaced = get('0018,9078') === 'YES';
  if (isFlagMisplaced || get('0018,9077') === 'YES') {
    // With the flag in 9078, the technique is looked for in 9206. If the place has no text, the
    // row says only that there was parallel acquisition.
    const technique = get(isFlagMisplaced ? '0018,9206' : '0018,9078');
    if (technique) text('Параллельный сбор', technique);
    else add('Параллельный сбор', 'да');
  }
  number('Фактор в плоскости', '0018,9069');
  number('Фактор по срезам', '0018,9155');
  if (isGe(values)) {
    // Each is the part of the data that was measured.
    const parts = owned('0043,1083', 'GEMS_PARM').split('\\').map(Number);
    // Keeps shares above 0 and up to 1, which also removes the 0 of an empty element. 0.5 and 1
    // become "2 × 1"; if all are 1, nothing was accelerated and no row is added.
    const measured = parts.filter((part) => part > 0 && part <= 1);
    if (measured.some((part) => part < 1))
      add('ASSET / ARC (GE)', measured.map((part) => nice(1 / part, 2)).join(' × '));
  }
  if (isSiemens(values)) text('PAT (Siemens)', owned('0051,1011', 'SIEMENS'));
  return rows;
}

function diffusion(values: ScanValues, bValues: number[]): ProtocolRow[] {
  const { rows, add, text } = section('Диффузия', values);
  add('b-факторы серии', bValues.join(', '), 'diffusion');
  text('Направления', values.get('0018,9075'));
  return rows;
}

function contrast(values: ScanValues): ProtocolRow[] {
  const { rows, text, number } = section('Контраст', values);
  text('Контрастное вещество', values.get('0018,0010'));
  number('Объём', '0018,1041', 'millilitres');
  // As a time it comes from readableValue in both forms, such as "09:30  (0930)".
  text('Время введения', values.get('0018,1042'));
  return rows;
}

/**
 * The name of a section exists only in its rows, so a file with neither value shows no such
 * section.
 */
function safety(values: ScanValues): ProtocolRow[] {
  const { rows, number } = section('Безопасность', values);
  number('SAR', '0018,1316', 'absorption');
  number('dB/dt', '0018,1318', 'fieldChange');
  return rows;
}
