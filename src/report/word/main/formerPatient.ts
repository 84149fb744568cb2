/** Finds the patient of whom a form was filled in before, wherever the form names them once more. */
// no-i18n-file
import { escapePattern, LETTERS } from '../../../base/wordEdges.ts';
import { skeleton } from '../../../database/search/spelling.ts';
import type { ValueKind } from './patientLabels.ts';

/**
 * Offsets into the text given to find, the end exclusive. They hold for that text only: once a
 * replacement changes its length, the later ones no longer fit.
 */
export interface Mention {
  kind: ValueKind;
  start: number;
  end: number;
}

/**
 * `\b` counts only Latin letters, digits and the underscore as parts of words, so it sees no edges
 * around Cyrillic ones. This pair does the same by looking around.
 */
const START = `(?<![${LETTERS}\\d])`;
const END = `(?![${LETTERS}\\d])`;
/**
 * The order matters, as the position plus one is the number of the month. These are pieces of
 * patterns: `ма[йя]` takes «май» and «мая» but not «март».
 */
const MONTHS = 'январ феврал март апрел ма[йя] июн июл август сентябр октябр ноябр декабр'.split(' ');
/**
 * Optional, so that the sign of the year goes together with its date and no «г.» is left behind.
 * The last check keeps «г» from biting into a following word such as «город».
 */
const YEAR_SIGN = '(?:\\s?(?:г\\.?\\s?р(?:ожд[а-яё]*)?\\.?|года(?:\\sрождения)?|г\\.?)(?![а-яё]))?';

/** Of printing or of the study, right after its date. */
export const TIME = '(?:,?\\s(?:в\\s)?\\d\\d?:\\d\\d(?::\\d\\d)?(?!\\d))?';

/** A date as clinics write it. */
export const DATE = [
  `(?<![\\d.])(?:\\d\\d?([./-])\\d\\d?\\1\\d{4}|\\d\\d([./])\\d\\d\\2\\d\\d)(?!\\d)${YEAR_SIGN}`,
  '(?<!\\d)\\d{4}-\\d\\d-\\d\\d(?!\\d)',
  `(?<!\\d)[«"“]?\\d\\d?[»"”]?\\s(?:${MONTHS.join('|')})[а-яё]*\\s\\d{4}${YEAR_SIGN}`,
].join('|');

/** Two people may share a surname: alone, beside these words, it is not the patient's. */
const OTHERS =
  /(?:врач|доктор|рентгенолог(?!и)|радиолог(?!и)|лаборант|завед|зав\.|директор|ип\s|предпринимател|профессор|доцент|м\.?\s?н\.|исполнител|специалист|администратор|регистратор|медсестр|подпись|описал|имени|им\.|клиник[аи]|больниц|центр(?!а))[^\t]{0,40}$/i;

/** Streets bear the names of people: «проспект Кирова», «Кирова, д. 5». */
const STREET =
  /(?<![а-яё])(?:ул(?:иц[а-яё]*)?|пр(?:осп(?:ект[а-яё]*)?|-?к?т|оезд[а-яё]*)?|пер(?:еул[а-яё]*)?|пл(?:ощад[а-яё]*)?|б-р|бул(?:ьвар[а-яё]*)?|шоссе|наб(?:ережн[а-яё]*)?|аллея|тракт|мкр|микрорайон|квартал|город|пос(?:[её]лок)?|ст(?:анция)?|метро)\.?\s(?:[А-ЯЁ]\.\s?)*$/i;
/**
 * Tested on the text right after a name. «, 12» at the end of a line is a house, but «, 47 лет»
 * isn't, since a mark, a building or the end must follow the number; nor is a year, which has four
 * digits.
 */
const HOUSE =
  /^(?:\s(?:ул|пр|пер|б-р|наб)[а-яё]*\.?)?,?\s(?:д(?:ом)?\.?\s?)?\d{1,3}[а-я]?(?:[/,;.]|\s?(?:к|корп|стр)[а-яё]*\.?\s?\d|$)/i;

/**
 * Spells out both cases of each letter, because the name patterns run without the `i` flag: their
 * first letter has to be a capital. «е» and «ё» count as one.
 */
const anyCase = (letters: string) =>
  [...letters]
    .map((letter) => {
      const both = `${letter.toLowerCase()}${letter.toUpperCase()}`;
      return /[её]/i.test(letter) ? '[еЕёЁ]' : /\p{L}/u.test(letter) ? `[${both}]` : escapePattern(letter);
    })
    .join('');

/** A surname or a given name in each of its cases. */
function inflected(name: string): string {
  // Only names of more than four letters lose their ending: «Дарья» becomes «Дарь», which also
  // fits «Дарье» and «Дарьей». A shorter stem would begin too many other words.
  const stem = name.length > 4 ? name.replace(/(?:[иы]й|[ао]я|ой|ого|ым|[аяоейьуы])$/i, '') : name;
  // Stays a capital in the pattern, so that «белая линия» in the findings is no mention of a Mrs
  // Белая.
  const capital = stem.slice(0, 1).toUpperCase();
  // «Белое вещество» names no Mrs Белая.
  const nobody = /(?:[иы]й|[ао]я|ой)$/i.test(name) ? `(?!(?:[оеыи]е|[ыи]х|[ыи]ми)${END})` : '';
  // Up to two vowels, or endings like «-ым» and «-ого», may follow the stem, or nothing at all.
  // The stem «Бел» thus takes «Белой» and «Белую», while the check before it turns down «Белое»
  // and «Белых».
  return `${/[ЕЁ]/.test(capital) ? '[ЕЁ]' : capital}${anyCase(stem.slice(1))}${nobody}(?:[аоуеёыияюйьАОУЕЁЫИЯЮЙЬ]{1,2}|[ыоеиЫОЕИ][мхМХ]|[оеОЕ][гмГМ][оуОУ])?`;
}

/** With full stops or not, whole or as an initial. */
const initial = (name: string) => `${name.slice(0, 1).toUpperCase()}(?:[${LETTERS}]+|\\.)?`;

const NAME = new RegExp(`[${LETTERS}][${LETTERS}'’-]*`, 'g');
/**
 * Whole words that get into a value from labels and units. They are dropped before the first three
 * words are taken, so that they use up no name's place.
 */
const NO_NAMES = /^(?:фамилия|имя|отчество|введите|место|пациент|г|р|лет|год|года|муж|жен|м|ж)$/i;

const PATRONYMIC = /(?:[оеё]вич|ьич|[оеё]вна|ична)$/i;

/** Surname, given name and patronymic; initials may stand first. */
function namesIn(value: string): string[] {
  // The name ends at the first comma, semicolon, bracket, digit, tab or wide gap, which leaves out
  // a birth date or the next label behind it.
  const [name = ''] = value.replace(/^[^A-Za-zА-Яа-яЁё]+/, '').split(/[,;(\d\t]|\s{3,}/);
  const names = (name.match(NAME) ?? []).filter((word) => !NO_NAMES.test(word)).slice(0, 3);
  // «Рудольф Эрнестович Вагнер»
  const isLast = names.length === 3 && PATRONYMIC.test(names[1]!);
  // The first word longer than one letter is the surname, so initials may precede it. With nothing
  // but initials the index is -1 and the list comes out empty.
  const surname = isLast ? 2 : names.findIndex((word) => word.length > 1);
  return surname < 0 ? [] : [names[surname]!, ...names.filter((_, i) => i !== surname)];
}

function namePatterns(value: string): string[] {
  const [surname, given, patronymic] = namesIn(value);
  if (!surname) return [];
  const family = inflected(surname);
  // A surname alone gets no pattern here. It needs a look at the words around it, which the search
  // for lone surnames below provides.
  if (!given) return [];
  // When the form gave no patronymic, any capital with a full stop is accepted in its place, so
  // that no initial stays behind.
  const second = patronymic ? initial(patronymic) : '[А-ЯЁA-Z]\\.';
  const further = `${initial(given)}(?:[\\s_]{0,3}${second})?`;
  // Given name and patronymic also count without the surname, but not when they are initials,
  // which would fit many other people.
  const whole = patronymic && patronymic.length > 2 && given.length > 2;
  return [
    `${START}${family}[\\s_^,]{1,3}${further}${END}`,
    `${START}${further}[\\s_]{0,3}${family}${END}`,
    ...(whole ? [`${START}${inflected(given)}\\s${inflected(patronymic)}${END}`] : []),
  ];
}

function datePatterns(value: string): string[] {
  // Each date is looked for in all three spellings, whichever the form used. From 03.05.2020 come
  // patterns that also find «3.5.20», «2020-05-03» and «3 мая 2020».
  return [...value.matchAll(new RegExp(DATE, 'gi'))].flatMap(([date]) => {
    // Three numbers, or just day and year when the month is a word. The order below puts day,
    // month and year right for each case; four digits in front mean that the year came first.
    const numbers = date.match(/\d+/g)!;
    const named = MONTHS.findIndex((month) => new RegExp(month, 'i').test(date));
    const [day, month, year] =
      named >= 0
        ? [numbers[0]!, String(named + 1), numbers[1]!]
        : numbers[0]!.length === 4
          ? numbers.toReversed()
          : numbers;
    // The zero is taken off here and made optional in the patterns, so «03» and «3» find each
    // other.
    const [d, m] = [day!, month!].map((number) => number.replace(/^0/, ''));
    // A year of two digits may have 19 or 20 before it; one of four may lack its century.
    const y = year!.length === 2 ? `(?:19|20)?${year}` : `(?:${year!.slice(0, 2)})?${year!.slice(2)}`;
    // A month outside 1 to 12 has no name. The hyphen then fills the gap, where the word
    // «undefined» would otherwise get into the pattern.
    return [
      `(?<!\\d)0?${d}[\\s./-]{1,2}0?${m}[\\s./-]{1,2}${y}(?!\\d)${YEAR_SIGN}${TIME}`,
      `(?<!\\d)${y}-0?${m}-0?${d}(?!\\d)`,
      `(?<!\\d)[«"“]?0?${d}[»"”]?\\s${MONTHS[Number(m) - 1] ?? '-'}[а-яё]*\\s${y}${YEAR_SIGN}`,
    ];
  });
}

/** However its digits are parted. */
const inGroups = (number: string): string =>
  /^[\d\s-]+$/.test(number)
    ? number.replace(/\D/g, '').split('').join('[\\s-]?')
    : escapePattern(number.replace(/[./-]+$/, ''));

/** Long enough to be nobody else's. */
const numberPatterns = (value: string): string[] =>
  (
    value
      .replace(new RegExp(DATE, 'gi'), ' ')
      .match(new RegExp(`\\d[\\d-]*(?:\\s\\d[\\d-]*)+|[${LETTERS}\\d][${LETTERS}\\d./-]*`, 'g')) ?? []
  )
    .filter((number) => number.replace(/\D/g, '').length > 3 && !/^(?:19|20)\d\d$/.test(number))
    .map((number) => `${START}${inGroups(number)}${END}`);

/**
 * Short stems list their endings one by one, so that «мужской» or «женский» are not taken for
 * relatives.
 */
const KIN =
  '(?:муж(?:а|у|ем|е)?|жен(?:а|ы|е|у|ой)|супруг[а-яё]*|сын(?:а|у|ом|е)?|доч(?:ь|ери)|мат(?:ь|ери)|отец|отц(?:а|у|ом)|брат[ауе]?|сестр[а-яё]+|вну[кч][а-яё]+|бабушк[а-яё]+|дедушк[а-яё]+|родственни[а-яё]+|представител[а-яё]+)';
/**
 * At most two names or initials, and possibly none, on either side of the surname.
 */
const RELATIVE_NAME = '(?:\\s?[А-ЯЁ](?:[а-яё]+|\\.)){0,2}';

/** «сына Гвоздева Антона» */
const relativePatterns = (value: string): string[] =>
  namesIn(value)
    .slice(0, 1)
    .map(
      (surname) =>
        `${START}${KIN}[:,]?${RELATIVE_NAME}\\s${inflected(surname)}(?:-[А-ЯЁ][а-яё]+)?${RELATIVE_NAME}${END}`,
    );

const BESIDE_KIN = new RegExp(`${START}${KIN}[:,]?\\s`, 'i');

/** Relatives with names of their own, in what was told about the patient. */
const relativesIn = (told: string): string[] =>
  BESIDE_KIN.test(told) ? fullNamesIn(told).map(({ start, end }) => told.slice(start, end)) : [];

/** In another alphabet: «GVOZDEV E.», «gvozdev49@mail.ru». */
const LATIN_NAME = /(?<![\w@.])[A-Z][A-Za-z'’-]{3,}(?:[\s^,]{1,2}[A-Z][A-Za-z]*\.?){0,2}(?![\w@])/g;
/**
 * Like the other shared patterns with the `g` flag, this one goes only through matchAll or match.
 * With test() it would remember its last position from one text to the next.
 */
const MAIL = /[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g;

/** Beside a name. */
const AGED = /(?<=,\s)\d{1,3}(?=\s(?:лет|год))/g;
/**
 * For a year without day and month, as in «1962 г.р.». One that ends a longer date, or follows a
 * word such as a month, is skipped and left to the date patterns.
 */
const BORN = /(?<![\d./-]|[а-яё]{3}\s)(?:19|20)\d\d\s?(?:г\.?\s?р(?![а-яё])\.?|г(?:ода|\.)\s?рожд[а-яё]*\.?)/gi;

/** «Иванова И. И., обследована 21.12.2022»: a date after a verb is none of the birth. */
const ACTION = new RegExp(`(?<![А-ЯЁа-яё])(?!р|${MONTHS.join('|')})[а-яё]{4,}\\s(?=«?\\d).*$`, 's');
/**
 * Cuts the text at the first verb before a number, so the date of the examination never enters the
 * birth dates. Months and words in «р», like «рождения», don't count as verbs.
 */
const untilAction = (name: string): string => name.replace(ACTION, '');

/** A form names its patient in a few ways; a list of people is no form. */
const MOST_NAMES = 30;

/**
 * A label for two things gives one value with both kinds in a single string, parted by a slash or
 * a comma.
 */
export type FoundValue = { kind: ValueKind; old: string };

export interface FormerPatient {
  /** Each mention in a text; none overlap. */
  find(text: string): Mention[];
  /**
   * As the form spelled them, without those of three letters or fewer. The list can thus be empty
   * although isNamed is true.
   */
  surnames: string[];
  isNamed: boolean;
}

/**
 * Compiles all patterns once from the values read in the form, so that find can then run over many
 * texts.
 */
export function formerPatientOf(values: readonly FoundValue[]): FormerPatient {
  const of = (...kinds: ValueKind[]) =>
    values
      .filter(({ kind }) => kind.split(/ \/ |, /).some((one) => kinds.includes(one as ValueKind)))
      .map(({ old }) => old);
  // Puts together a name that was spread over three cells. If they are missing, only spaces remain
  // and the filter below drops them.
  const parted = (['surname', 'given', 'patronymic'] as const).map((kind) => of(kind)[0] ?? '').join(' ');
  // «SMIRNOV OLEG / Смирнов Олег»
  const spellings = of('name').flatMap((name) => name.split(/\s*[/|]\s*/));
  const names = [...new Set([...spellings, parted])].filter((name) => namesIn(name).length).slice(0, MOST_NAMES);
  const all = (kind: ValueKind, sources: string[], flags = 'g') =>
    [...new Set(sources)].map((source) => ({ kind, pattern: new RegExp(source, flags) }));
  // Names are searched as well, since a birth date often follows the name under the same label.
  const births = [...new Set([...of('birth'), ...names.map(untilAction)])].slice(0, 2 * MOST_NAMES);
  // The order settles ties, because the sort in find is stable: when the birth and the study have
  // the same date, the mention counts as the birth.
  const patterns = [
    ...all('other', [...names.flatMap(relativePatterns), ...of('other').flatMap(relativesIn).flatMap(namePatterns)]),
    ...all('name', names.flatMap(namePatterns)),
    ...all('birth', births.flatMap(datePatterns), 'gi'),
    ...all('number', of('number').flatMap(numberPatterns)),
    ...all('identity', of('identity', 'contact').flatMap(numberPatterns)),
    ...all('studied', of('studied').flatMap(datePatterns), 'gi'),
  ];
  const surnames = names.map((name) => namesIn(name)[0]!).filter((surname) => surname.length > 3);
  // Without final vowels the endings don't disturb the comparison between alphabets. At least four
  // letters must remain, or too many Latin words would begin alike.
  const bones = surnames
    .map((surname) => skeleton(surname).replace(/[aeiou]+$/, ''))
    .filter(({ length }) => length > 3);
  // An initial on either side rules the match out: with the patient's own the full name patterns
  // take it, and with others it is somebody else.
  const alone = surnames.map(
    (surname) => new RegExp(`(?<![А-ЯЁA-Z]\\.\\s?)${START}${inflected(surname)}${END}(?!\\s?[А-ЯЁA-Z]\\.)`, 'g'),
  );

  /** «Антон, спасибо»: but no «клиника „Антон“» and nobody with a surname. */
  const given = names
    .flatMap((name) => namesIn(name).slice(1, 2))
    .filter(({ length }) => length > 3)
    .map(
      (name) =>
        new RegExp(`(?<![«„"“]|[А-ЯЁ](?:[а-яё]*|\\.)\\s)${START}${inflected(name)}${END}(?!\\s?[А-ЯЁ»“"])`, 'g'),
    );

  /** The bare year, beside the name. */
  const bornIn = births
    .flatMap((birth) => birth.match(/(?<!\d)(?:19|20)\d\d(?!\d)/g) ?? [])
    .map((year) => new RegExp(`(?<=[|·/,(]\\s?)${year}(?=\\s*(?:[|·/,)]|$))`, 'g'));

  // In an address the surname may stand anywhere, as in a mailbox with digits or a prefix; in
  // plain text a word has to begin with it.
  const isLatinName = (written: string): boolean =>
    written.includes('@')
      ? bones.some((one) => skeleton(written).includes(one))
      : written.split(/[\s^,]+/).some((word) => bones.some((one) => skeleton(word).startsWith(one)));

  function find(text: string): Mention[] {
    const matches = (
      kind: ValueKind,
      pattern: RegExp,
      counts = (_written: string, _start: number) => true,
    ): Mention[] =>
      [...text.matchAll(pattern)].flatMap(({ 0: written, index: start }) =>
        counts(written, start) ? [{ kind, start, end: start + written.length }] : [],
      );
    // Staff words count up to 40 characters before the name and within the same tab column; a
    // street must stand directly before it, a house number directly after.
    const isPatients = (written: string, start: number) => {
      const [before, after] = [text.slice(0, start), text.slice(start + written.length)];
      return !OTHERS.test(before) && !STREET.test(before) && !HOUSE.test(after);
    };
    const found = [
      ...patterns.flatMap(({ kind, pattern }) => matches(kind, pattern)),
      ...alone.flatMap((pattern) => matches('name', pattern, isPatients)),
      ...given.flatMap((pattern) => matches('given', pattern, isPatients)),
      ...matches('name', LATIN_NAME, isLatinName),
      ...matches('contact', MAIL, isLatinName),
    ];
    // Ages and bare years belong to the patient only in a text that also names them. Elsewhere
    // they could be anybody's or anything's, and stay.
    if (found.some(({ kind }) => kind === 'name'))
      found.push(...[BORN, ...bornIn].flatMap((pattern) => matches('birth', pattern)), ...matches('age', AGED));

    // The earliest comes first and, from the same start, the longest. Of the spans 0–20, 0–7 and
    // 18–25 only the first remains, so a full name wins over the surname in it.
    found.sort((a, b) => a.start - b.start || b.end - a.end);
    let done = 0;
    return found.filter(({ start, end }) => {
      // Ends are exclusive, so a mention that starts just where the last one stopped is kept.
      if (start < done) return false;
      done = end;
      return true;
    });
  }
  return { find, surnames, isNamed: names.length > 0 };
}

/**
 * Three capitalised words, the last with the ending of a patronymic in one of its cases, in small
 * letters or in capitals.
 */
const FULL_NAME = new RegExp(
  `${START}[А-ЯЁ][${LETTERS}-]+\\s[А-ЯЁ][${LETTERS}]+\\s[А-ЯЁ][${LETTERS}]+(?:(?:[ое]в|ь)ич(?:а|у|ем|е)?|(?:[ое]в|ич)н(?:[аыуе]|ой)|(?:[ОЕ]В|Ь)ИЧ(?:А|У|ЕМ|Е)?|(?:[ОЕ]В|ИЧ)Н(?:[АЫУЕ]|ОЙ))${END}`,
  'g',
);

/**
 * Needs no edge at its end, as the last full stop already closes the name.
 */
const SHORT_NAME = new RegExp(`${START}[А-ЯЁ][а-яё]+(?:-[А-ЯЁ][а-яё]+)?\\s[А-ЯЁ]\\.\\s?[А-ЯЁ]\\.`, 'g');

const peopleBy = (pattern: RegExp) => (text: string) =>
  [...text.matchAll(pattern)].flatMap(({ 0: { length }, index: start }) => {
    // Staff are recognised from either side: by a word before the name, or by a profession after
    // it, as in «…, врач».
    const end = start + length;
    const isStaff =
      OTHERS.test(text.slice(0, start)) || /^[\s,–—-]*(?:врач|рентгенолог|директор|зав)/i.test(text.slice(end));
    return isStaff ? [] : [{ start, end }];
  });

/** People's full names; not those of the staff. */
export const fullNamesIn = peopleBy(FULL_NAME);
/** With initials. */
export const shortNamesIn = peopleBy(SHORT_NAME);
