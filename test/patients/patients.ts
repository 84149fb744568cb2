/**
 * The list of a busy clinic: 3,000 studies of people with common names, and among them those whom `searches.txt` looks
 * for. Each of its lines is a patient and what somebody typed who had a referral, a caller or no time.
 */
/* no-i18n-file */
import { readFileSync } from 'node:fs';
import type { StudyListEntry } from '../../src/base/records/studies.ts';
import { transliterate } from '../../src/base/spelling.ts';
import { study } from '../pages/databaseList.ts';

/**
 * The patients from the search file and their namesakes count towards this number; invented ones
 * only fill up the rest.
 */
const STUDIES = 3000;

/**
 * The order matters, because makePatients prefers names near the front. Every entry is a masculine
 * form that becomes feminine by adding а.
 */
const SURNAMES =
  'Иванов Смирнов Кузнецов Попов Васильев Петров Соколов Михайлов Новиков Фёдоров Морозов Волков Алексеев Лебедев Семёнов Егоров Павлов Козлов Степанов Николаев Орлов Андреев Макаров Никитин Захаров Зайцев Соловьёв Борисов Яковлев Григорьев Романов Воробьёв Сергеев Кузьмин Фролов Александров Дмитриев Королёв Гусев Киселёв Ильин Максимов Поляков Сорокин Виноградов Ковалёв Белов Медведев Антонов Тарасов Жуков Баранов Филиппов Комаров Давыдов Беляев Герасимов Богданов Осипов Сидоров Матвеев Титов Марков Миронов Крылов Куликов Карпов Власов Мельников Денисов Гаврилов Тихонов Казаков Афанасьев Данилов Савельев Тимофеев Фомин Чернов Абрамов Мартынов Ефимов Федотов Щербаков Назаров Калинин Исаев Чернышёв Быков Маслов Родионов Коновалов Лазарев Воронин Климов Филатов Пономарёв Голубев Кудрявцев Прохоров'.split(
    ' ',
  );
const MEN =
  'Александр Сергей Дмитрий Алексей Андрей Владимир Николай Иван Михаил Евгений Юрий Виктор Павел Анатолий Игорь Олег Константин Роман Борис Пётр'.split(
    ' ',
  );
const WOMEN =
  'Елена Ольга Наталья Татьяна Ирина Светлана Анна Мария Людмила Галина Екатерина Нина Валентина Юлия Надежда Любовь Марина Лариса Вера Тамара'.split(
    ' ',
  );
/**
 * Stems without their ending: Иванов becomes Иванович for a man and Ивановна for a woman.
 */
const FATHERS =
  'Иванов Петров Сергеев Алексеев Николаев Александров Владимиров Михайлов Андреев Борисов Павлов Викторов Анатольев Юрьев Дмитриев Степанов Романов Олегов'.split(
    ' ',
  );
const PARTS = ['Головной мозг', 'Коленный сустав', 'Поясничный отдел', 'Брюшная полость', 'CHEST', 'Малый таз'];

/**
 * The typed text together with the study that it is meant to find.
 */
export interface Search {
  studyUid: string;
  typed: string;
}

/** The same numbers in every run. */
function dice(): (sides: number) => number {
  let state = 20_240_117;
  return (sides) => {
    // Math.imul keeps the low 32 bits exact, where a plain product would lose them to rounding.
    // The mask then leaves a state from 0 to 0x7fffffff.
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    // The state is scaled to a fraction below 1, so the result runs from 0 to sides - 1. A state
    // of 0x40000000 is one half and gives 3 for six sides.
    return Math.floor((state / 0x80000000) * sides);
  };
}

const digits = (value: number) => String(value).padStart(2, '0');

/** Scanners write names in many ways. */
const WRITINGS: ((family: string, first: string, father: string) => string)[] = [
  (...names) => names.join('^'),
  (...names) => names.join('^'),
  (...names) => names.join(' ').toUpperCase(),
  (family, first) => `${family}^${first}`,
  (family, first) => transliterate(`${family}^${first}`.toLowerCase()).toUpperCase(),
  (family, first, father) => `${family} ${first[0]}.${father[0]}.`,
];

/**
 * All values come from one row of rolls, so an added, removed or moved roll changes everything
 * after it. The searched patients are added first, then the list is filled up.
 */
export function makePatients(): { studies: StudyListEntry[]; searches: Search[] } {
  const roll = dice();
  // An entry that stands twice in a list is twice as likely: MR, MR, CT gives MR two times in
  // three. The list must not be empty.
  const pick = <T>(list: readonly T[]) => list[roll(list.length)]!;
  const studies: StudyListEntry[] = [];
  const add = (patientName: string, birth: string) => {
    // Taken before the push, so the number equals the index of the study and no UID comes twice.
    const number = studies.length;
    const description = `${pick(['T2', 'T1', 'DWI', 'STIR'])} ${pick(['tra', 'sag', 'cor'])}`;
    studies.push(
      study(`1.2.${number}`, {
        patientName,
        birth,
        patientId: String(100_000 + roll(900_000)),
        date: `20${digits(15 + roll(10))}${digits(1 + roll(12))}${digits(1 + roll(28))}`,
        accession: String(roll(100_000)),
        desc: pick(PARTS),
        series: {
          [`1.2.${number}.1`]: { number: 1, desc: description, modality: pick(['MR', 'MR', 'CT']), count: 20 },
        },
      }),
    );
    return `1.2.${number}`;
  };
  const addNamesake = (surname: string) => {
    // The sex follows from the last letter of the surname, and it decides both the first name and
    // the ending of the father's name.
    const isWoman = /[ая]$/.test(surname);
    const names = [surname, pick(isWoman ? WOMEN : MEN), pick(FATHERS) + (isWoman ? 'на' : 'ич')] as const;
    // Birth years run from 1930 to 2009. Days stop at 28, so every date exists in every month.
    add(pick(WRITINGS)(...names), `${1930 + roll(80)}${digits(1 + roll(12))}${digits(1 + roll(28))}`);
  };

  const lines = readFileSync(new URL('searches.txt', import.meta.url), 'utf8').split('\n');
  const searches = lines
    .filter((line) => line && !line.startsWith('#'))
    .map((line) => {
      const [name = '', birth = '', typed = ''] = line.split(' | ');
      // Others bear the surname, too.
      const family = name.split('^')[0]!;
      // Only surnames written wholly in Cyrillic get namesakes, from none to two, and these stand
      // before the patient in the list. The letter ё is named separately because it lies outside
      // the range а-я.
      if (/^[а-яё]+$/i.test(family)) for (let others = roll(3); others > 0; others--) addNamesake(family);
      return { studyUid: add(name, birth), typed };
    });
  while (studies.length < STUDIES) {
    // The first are the most common.
    const surname = SURNAMES[Math.min(roll(SURNAMES.length), roll(SURNAMES.length))]!;
    addNamesake(surname + pick(['', 'а']));
  }
  return { studies, searches };
}
