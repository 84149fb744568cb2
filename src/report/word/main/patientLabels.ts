/** The labels by which a clinic's form names the patient's values, in the spellings that clinics use. */
// no-i18n-file

import { memoizeByText } from '../../../base/memoizeByText.ts';
import type { FormFields } from '../../../base/records/report.ts';
import { LETTERS } from '../../../base/wordEdges.ts';

/**
 * What stands behind a label. An "identity" tells who the patient is, and "other" tells something about them: the
 * program has neither, and empties both. A "contact" may be the clinic's as well. What is "kept" belongs to the clinic or to the kind of study.
 */
export type ValueKind =
  keyof FormFields | 'surname' | 'given' | 'patronymic' | 'identity' | 'contact' | 'other' | 'kept' | TwoValues;

/** One value for two labels, as in "Пол / возраст: М / 54". */
type Plain = 'age' | 'sex' | 'birth' | 'number' | 'studied' | 'date';
export type TwoValues = `${Plain}${' / ' | ', '}${Plain}`;
const isPlain = (kind?: string): boolean => /^(?:age|sex|birth|number|studied|date)$/.test(kind ?? '');
const twoValues = (first: string, mark: string, second: string) =>
  `${first}${mark.includes('/') ? ' / ' : ', '}${second}` as TwoValues;

const PATIENT = '(?:пациент|больн|обследуем|реб[её]н)[а-яё]*';
const OF_PATIENT = `(?:\\s\\(?${PATIENT}\\)?)?`;
const OF_STAFF = '(?:врач|доктор|специалист|исполнител|рентгенолог|лаборант|оператор|медсестр|сотрудник)';
const STUDY = '(?:иссл|обсл)[а-яё]*\\.?';
const BORN = 'рожд[а-яё]*\\.?';
const RECORD = '(?:амб[а-яё.]*\\s?|мед[а-яё.]*\\s?|электронн[а-яё]*\\s)?(?:карт[аы]|истори[яи](?:\\sболезни)?)';

const LABELS: [ValueKind, ...string[]][] = [
  [
    'name',
    `(?<!${OF_STAFF}[а-яё]*\\s)ф\\.?\\s?и\\.?\\s?о(?:\\.|(?![а-яё]))${OF_PATIENT}(?!\\s?\\(?${OF_STAFF})`,
    `фамилия,?\\s?(?:и\\s)?(?:и\\.?\\s?о\\.?|инициалы|имя(?:,?\\s?(?:и\\s)?отчество)?)${OF_PATIENT}`,
    '(?:имя\\s)?пациент(?:ка|а|ки)?',
    'больн(?:ой|ая)',
    'реб[её]нок',
    'обследуем(?:ый|ая)',
    'гр(?:ажданин|ажданка|-н|-ка)?(?=\\.?\\s[А-ЯЁ])\\.?',
    "(?:patient(?:’s|'s)?\\s)?name|patient",
  ],
  ['surname', `фамилия${OF_PATIENT}`],
  ['given', `имя${OF_PATIENT}`],
  ['patronymic', `отчество${OF_PATIENT}`],
  [
    'birth',
    `(?:дата(?:\\s?[/,(]\\s?год\\)?)?|год|день|число,?\\sмесяц,?(?:\\sи)?\\sгод)(?:\\sи\\sместо)?\\s${BORN}${OF_PATIENT}`,
    'д\\.\\s?р\\.?',
    'д/р',
    'родил(?:ся|ась)',
    'date\\sof\\sbirth|birth\\s?date|dob',
  ],
  ['age', `возраст${OF_PATIENT}(?:,?\\s(?:полных\\s)?лет)?`, 'полных\\sлет', 'age'],
  ['sex', `пол${OF_PATIENT}`, 'sex|gender'],
  [
    'number',
    `(?:№|номер)\\s?${STUDY}(?:\\s(?:кт|мрт|мскт))?`,
    `${STUDY}(?=\\s?№)`,
    'accession(?:\\snumber)?',
    '(?<=^\\s*)№(?=\\s*\\d[\\d/-]{3,20}\\s*$)',
  ],
  [
    'studied',
    `дата(?:\\sи\\sвремя|,\\s?время)?\\s(?:(?:проведения|выполнения)\\s)?(?:[кмр]р?т\\s)?(?:${STUDY}|сканирования|при[её]ма|визита)`,
    'дата\\s(?:проведения|выполнения)',
    '(?:study|exam)\\sdate',
    'дата',
  ],
  ['date', 'дата\\s(?:протокола|описания|заключения|выдачи|печати|оформления|подписания)'],
  [
    'identity',
    `(?:№|номер)\\s?(?:${RECORD}|полиса|направления|протокола|заказа|договора|паспорта|телефона|заявки|пациента)`,
    `${RECORD}${OF_PATIENT}`,
    '(?:протокол|заключение|направление|заказ|договор|пут[её]вка|выписка|справка|талон)[а-яё -]{0,60}(?=\\s?№)',
    `(?:код|шифр)\\s${PATIENT}`,
    'и/б|а/к|таб(?:ельный|\\.)(?=\\s?(?:№|номер))',
    '(?:страховой\\s)?полис(?:\\s[од]мс)?',
    '(?:личный|персональный|идентификационный|индивидуальный)\\s(?:номер|код)(?:\\s[а-яё]+)?|и[ин]н|пинфл',
    'снилс|(?:patient\\s)?id',
    `паспорт(?:ные\\sданные)?${OF_PATIENT}`,
    `(?:контактный\\s|моб[а-яё.]*\\s|дом[а-яё.]*\\s)телефон|телефон\\s${PATIENT}`,
    `адрес\\s(?:${PATIENT}|проживания|регистрации|места\\sжительства)|(?:домашний|фактический)\\sадрес|(?:проживающ[а-яё]{2,3}|[а-яё]+ван[ао]?)\\sпо\\sадресу|проживающ[а-яё]{2,3}|место\\s(?:жительства|работы|уч[её]бы)`,
  ],
  ['contact', 'контакт(?:ы|ное\\sлицо)?', 'адрес', 'телефон|тел\\.|моб\\.', 'e-?mail|эл[а-яё.]*\\sпочта'],
  [
    'other',
    'клинич[а-яё.]*\\s(?:информация|данные|сведения|диагноз)|d[sz]|дз',
    '(?:законный\\s)?представитель|родители?|мать|отец|опекун|доверенное\\sлицо|школа|класс|детский\\sсад|группа',
    '(?:[а-яё]+ный\\s|предполагаемый\\s)?диагноз(?:\\s(?:при\\sнаправлении|направления|направившего[а-яё ]{0,30}))?',
    'жалобы|анамнез(?:\\s(?:заболевания|жизни))?|(?:цель|показания\\sк|показания\\sдля)\\s(?:исследования|исследованию|обследования)|показания',
    'направление(?!\\s?(?:№|[а-яё]))',
    '(?:кем\\s)?направлен[а]?(?:\\s(?:из|врачом))?|направил[а]?|направивш[а-яё]{2,3}\\s[а-яё]+|направляющ[а-яё]{2,3}\\s[а-яё]+|лечащий\\sврач|врач[\\s-]+направи[а-яё]+',
    'наличие\\sпредыдущих\\sисследований|предыдущ[а-яё]+\\s(?:исследовани|обследовани)[а-яё]|примечани[ея]',
    'контраст(?:н[а-яё]+)?(?:\\s(?:препарат|вещество|усиление|средство))?|аллерг[а-яё]+(?:\\s[а-яё]+)?|креатинин|скф|пса',
    '(?:эффективная\\s|эфф\\.?\\s)?доза(?:\\sоблучения)?|лучевая\\sнагрузка|рост|вес|масса\\sтела|палата|профессия',
    'время(?:\\s[а-яё]+)?\\s(?:исследования|обследования)|дата\\s(?:поступления|госпитализации|операции|травмы|направления|обращения|выписки|предыдущ[а-яё ]+)',
  ],
  [
    'kept',
    'модальность|(?:область|вид|метод|методика|зона|тип|название|наименование)\\s(?:исследования|обследования|услуги)|паспортная\\sчасть',
    'аппарат|оборудование|томограф|кабинет|врач[а-яё -]{0,40}|рентгенолаборант|лаборант|описание|протокол',
  ],
];

/** As in "Возраст (лет)", "Пациент(ка)" and "Пол / Sex". */
const REMARK = '(?:\\s?\\([^()]{1,40}\\))?(?:\\s?/\\s?[A-Za-z][A-Za-z .]{0,30})?';
const patterns = LABELS.map(([kind, ...sources]) => {
  const source = `(?<![${LETTERS}])(?:${sources.join('|')})(?![${LETTERS}])${REMARK}`;
  return { kind, inside: new RegExp(source, 'gi'), whole: new RegExp(`^(?:${source})[\\s:№.-]*$`, 'i') };
});
/** The label of the number may go on, as in "№ исследования КТ головы". */
const LONG_NUMBER_LABEL = /^(?:№|номер)\s?исследования[^:\d]{0,40}$/i;

/** The kind of value that a paragraph announces when it holds a label and nothing else. */
export const wholeLabel = memoizeByText((text): ValueKind | undefined => {
  const label = text.trim().replace(/\s+/g, ' ');
  if (!label || label.length > 120) return undefined;
  const kind = patterns.find(({ whole }) => whole.test(label))?.kind;
  if (kind || LONG_NUMBER_LABEL.test(label)) return kind ?? 'number';
  // One value for several labels, as in "Пол, рост, вес", can only be emptied; but a name is written.
  const pieces = label.split(/\s?[/,]\s?/);
  const kinds = pieces.length > 1 ? pieces.map(wholeLabel) : [undefined];
  if (kinds.length === 2 && kinds.every(isPlain)) return twoValues(kinds[0]!, label, kinds[1]!);
  // «Туған күні / Дата рождения»: one of the languages is enough.
  const known = new Set(kinds.filter((one) => one !== undefined));
  const isLabel = label.includes('/') && pieces.every((piece) => /^\p{L}[\p{L} .]*:?$/u.test(piece));
  if (kinds.includes(undefined)) return isLabel && known.size === 1 ? [...known][0] : undefined;
  return kinds.includes('name') ? 'name' : 'other';
});

/** Where a label stands in a line: its value may begin at `end`. */
export interface InlineLabel {
  kind: ValueKind;
  text: string;
  start: number;
  end: number;
  /** Followed by a colon, a number sign or a line to write on. */
  marked: boolean;
}

const MARK = /^\s{0,9}(?:[:№#]\s?№?|[–—-]\s|[_…]|\.{3})/;
const BEGINS_PIECE = /(?:^|[\t_;|…·•]|\s\s|[,.]\s|[а-яё\d)]\s?\/)\s*$/;

/**
 * What a form tells of the study, the machine, the staff and the clinic. All else that is filled in between the patient's
 * name and the report is the patient's.
 */
const OF_CLINIC =
  /исслед|обслед|томогр|рентген|графи[яи]|диагност|лучев|метод|област[ьи]\s(?=иссл|скан|обсл)|^область(?=:|$)|зона|режим|программ|протокол|последовательност|плоскост|срез|катушк|поле?(?![а-яё])|аппарат|оборудован|сканер|модальност|кабинет|каб\.|врач|доктор|лаборант|оператор|медсестр|завед|директор|клиник|больниц|госпитал|центр|лиценз|лиц\.|сертиф|приказ|огрн|описани|заключени|паспортная|укладк|качеств|изображени|снимк|усилени|время\sработы|сайт|www|https?:|exam|study|scan|sequence|protocol|physician|doctor|clinic|(?<![а-яё])(?:мрт|м?с?кт|узи|пэт)(?![а-яё])|\d\s?(?:тл|мм|см|кв|мас?|м?к?зв)(?![а-яё])/i;
export const isOfClinic = (text: string): boolean => OF_CLINIC.test(text);

/** In their order, none inside another one. */
export const inlineLabels = memoizeByText((text): readonly InlineLabel[] => {
  const found = patterns.flatMap(({ kind, inside }) =>
    [...text.matchAll(inside)].flatMap(({ 0: label, index: start }) => {
      const after = start + label.length;
      const mark = MARK.exec(text.slice(after, after + 20))?.[0] ?? '';
      const isApart = BEGINS_PIECE.test(text.slice(Math.max(0, start - 20), start));
      // «Фамилия Иванов Имя Пётр»: within a line only a capital letter shows where the next label begins.
      const follows = start > 0 && /^[А-ЯЁ№]/.test(label) && /^\s/.test(text.slice(after));
      if (!mark && !isApart && !follows) return [];
      // A line to write on is a part of the value, and gives way to it.
      const end = after + (/[:№#–—-]/.test(mark) ? mark.length : 0);
      return [{ kind, text: label, start, end, marked: Boolean(mark) }];
    }),
  );
  found.sort((a, b) => a.start - b.start || b.end - a.end);
  const labels: InlineLabel[] = [];
  for (const label of found) {
    const before = labels.at(-1);
    if (before && label.start < before.end) continue;
    // «Место работы школа № 12» has one label, and so has «Номер карты пациента: 5».
    const goesOn = before && /^\s?$/.test(text.slice(before.end, label.start)) && /^[а-яё]/.test(label.text);
    if (!goesOn) labels.push(label);
    else if (!before.marked && /:\s*$/.test(text.slice(0, label.end)))
      labels.splice(-1, 1, { ...before, end: label.end, marked: true });
  }
  return labels.flatMap((label, i) => {
    const [before, next] = [labels[i - 1], labels[i + 1]];
    if (before && sharesValue(text, before, label)) return [];
    return next && sharesValue(text, label, next)
      ? [{ ...next, kind: twoValues(label.kind, text.slice(label.end, next.start), next.kind), start: label.start }]
      : [label];
  });
});

const sharesValue = (text: string, first: InlineLabel, second: InlineLabel): boolean =>
  !first.marked &&
  isPlain(first.kind) &&
  isPlain(second.kind) &&
  /^\s?[/,]\s?$/.test(text.slice(first.end, second.start));
