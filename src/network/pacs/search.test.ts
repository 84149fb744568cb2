/*
 * Runs the PACS search from plan to shown text against an invented archive, without a network. The
 * helper `search` hands `runPasses` a fake `find`, writes down each request, and passes the
 * outcome through `foundStudies` and `searchRemark`, so a test can check the requests, the rows
 * and the remark together. The tests cover the order of the passes, nodes that fail, spellings and
 * the search for one patient. The last table checks `copyRemark` alone, with no search.
 */
import { expect, test } from 'vitest';
import type { PacsFindResult, PacsQuery, PacsStudy } from '../../base/records/network.ts';
import type { StudyListEntry } from '../../base/records/studies.ts';
import { PatientSearch } from '../../database/search/patientSearch.ts';
import { copyRemark, foundStudies, searchRemark } from './foundStudies.ts';
import { runPasses, type SearchPlan } from './searchPasses.ts';

const WEEK = { dateFrom: '20240101', dateTo: '20240108' };
const PLAN: SearchPlan = { nodeIds: ['A'], name: '', patientId: '', dates: WEEK, modalities: ['MR'] };
/**
 * The cast lets a test give only the fields it needs; `more` overrides the defaults, so studies
 * share a patient unless told otherwise.
 */
const study = (studyUid: string, more = {}) =>
  ({ studyUid, patient: 'Иванов^Иван', patientId: '7', ...more }) as PacsStudy;
const found = (...studies: PacsStudy[]): PacsFindResult => ({ studies, error: '' });
/**
 * An error with no studies is what `hasFailed` takes for a node that is down. The same error
 * beside studies is an incomplete answer.
 */
const DOWN = { studies: [], error: 'Сервер не отвечает' };

/**
 * `changes` replace whole fields of `PLAN`; what is not named stays one node, one week and MR.
 */
async function search(changes: Partial<SearchPlan>, answer: (node: string, query: PacsQuery) => PacsFindResult) {
  const plan = { ...PLAN, ...changes };
  const asked: string[] = [];
  const find = async (node: string, query: PacsQuery) => {
    // A request is noted as node, name, type and 'week', with empty parts left out. 'A иванов'
    // therefore means a request without type or dates, which marks a widened pass.
    asked.push(
      [node, query.patientName ?? query.nameLike, query.modality, query.dateFrom && 'week'].filter(Boolean).join(' '),
    );
    return answer(node, query);
  };
  // The list is wanted throughout, so the passes end only by a find, by failure or by running out.
  const outcome = await runPasses(plan, find, () => true);
  const studies = foundStudies(outcome, plan);
  // The node's ID serves as its name, so the remarks below read «Не ответил: C».
  return { asked, studies, ...searchRemark(outcome, plan, studies.length, (id) => id) };
}

// Three nodes times two types make six requests in the first pass. A find in that pass ends the
// search, and the two equal UIDs merge into one row whose `also` holds both nodes.
test('every node is asked for every type; a study is one row, and a node that is down hides nothing', async () => {
  const result = await search({ nodeIds: ['A', 'B', 'C'], modalities: ['MR', 'CT'] }, (node) =>
    node === 'C' ? DOWN : found(study('1')),
  );
  expect(result.asked).toHaveLength(6);
  expect(result).toMatchObject({
    studies: [{ node: 'A', also: ['A', 'B'] }],
    text: 'Найдено исследований: 1 · Не ответил: C',
  });
});

// B fails in the first pass and is asked no more, yet its failure stays in the remark. A then gets
// four other spellings within the week, and after them the same turns without filters, until the
// third one finds: 2 + 4 + 3 = 9 requests.
test('other spellings are tried, then all dates and types, without the node that is down', async () => {
  const result = await search({ nodeIds: ['A', 'B'], name: 'иванов' }, (node, { nameLike, dateFrom }) =>
    node === 'B' ? DOWN : nameLike === 'ИВАНОВ' && !dateFrom ? found(study('1')) : found(),
  );
  expect(result.asked).toEqual([
    'A иванов MR week',
    'B иванов MR week',
    'A Иванов MR week',
    'A ИВАНОВ MR week',
    'A Ivanov MR week',
    'A IVANOV MR week',
    'A иванов',
    'A Иванов',
    'A ИВАНОВ',
  ]);
  expect(result.text).toBe(
    'Найдено исследований: 1 · Не ответил: B · За выбранный период и типы ничего нет. Показаны все даты и типы.',
  );
});

/**
 * The position in this list becomes the study's UID, so entries with alike names stay separate
 * studies.
 */
const ARCHIVE = [
  'ALEXEEV^OLEG',
  'JAPARIDZE^NINO',
  'DZHUGELI^NINO',
  'CAREV^IGOR',
  'Паньков^Игорь',
  'Семёнов^Пётр',
  'Симонов^Пётр',
  'Семенов Олег',
  'YAKOVLEV^IVAN',
  'ZAYTSEVA^ANNA',
  'Хохлов^Юрий',
  'Орлова^Анна^Павловна',
  'Орлова^Анна^Ильинична',
];

// Each row holds what is typed, the patients expected in the order of the rows shown, and the
// note. The note is empty when the pass that found them also asked for the name as typed. Симонов
// is there to be left out of the answer for «семенов».
test.each([
  ['семенов', ['Семенов Олег', 'Семёнов^Пётр'], ''],
  ['Семёнов Олег', ['Семенов Олег'], ''],
  ['Яковлев', ['YAKOVLEV^IVAN'], ' · Найдено как «YAKOVLEV».'],
  ['зайцева анна', ['ZAYTSEVA^ANNA'], ' · Найдено как «ZAYTSEVA».'],
  ['алексеев', ['ALEXEEV^OLEG'], ' · Найдено как «ALEXEEV».'],
  ['Джапаридзе', ['JAPARIDZE^NINO'], ' · Найдено как «JAPARIDZE».'],
  ['ჯაფარიძე', ['JAPARIDZE^NINO'], ''],
  ['Джугели', ['DZHUGELI^NINO'], ' · Найдено как «DZHUGELI».'],
  ['Царёв', ['CAREV^IGOR'], ' · Найдено как «CAREV».'],
  ['pankov', ['Паньков^Игорь'], ' · Найдено как «Паньков».'],
  ['hohlov', ['Хохлов^Юрий'], ' · Найдено как «Хохлов».'],
  ['Орлова П.А.', ['Орлова^Анна^Павловна'], ''],
  ['А.И. Орлова 1963 г.р.', ['Орлова^Анна^Ильинична'], ''],
  ['[j[kjd', ['Хохлов^Юрий'], ' · Найдено как «Хохлов».'],
])('«%s» is found however the archive writes it: %j', async (name, names, note) => {
  const { studies, text } = await search({ name }, (_, { patientName, nameLike }) => {
    // A name as typed has its spaces turned into the '^' of the archive; a `nameLike` form is
    // taken as it is.
    const form = nameLike ?? patientName!.replaceAll(' ', '^');
    // Matches from the start and ignores case, so a surname alone is enough. Brackets are escaped
    // because «[j[kjd» would otherwise open a character class that never closes, and the pattern
    // would throw.
    const pattern = new RegExp(`^${form.replace(/[[\]]/g, '\\$&').replaceAll('*', '.*')}`, 'i');
    // The common birth date lets the row that was typed with «1963 г.р.» match.
    return found(
      ...ARCHIVE.flatMap((patient, i) => (pattern.test(patient) ? study(`${i}`, { patient, birth: '19630512' }) : [])),
    );
  });
  expect(studies.map(({ patient }) => patient)).toEqual(names);
  expect(text).toBe(`Найдено исследований: ${names.length}${note}`);
});

// «ив» has fewer than three letters, so no other spelling is tried and nothing is widened: one
// request. An ID alone is asked again without filters: two. Two nodes that both fail end the
// search after the first pass, also two.
test.each([
  [{ name: 'ив' }, found(), 1, 'Ничего не найдено'],
  [{ patientId: '7' }, found(), 2, 'Ничего не найдено'],
  [{ name: 'иванов', nodeIds: ['A', 'B'] }, DOWN, 2, 'Сервер не отвечает'],
])('the search for %j that gets %j asks %i times', async (changes, answer, times, text) => {
  expect(await search(changes, () => answer)).toMatchObject({ asked: { length: times }, text });
});

// Both studies carry the ID '7', but only the first has the patient's name. The request bears
// neither name form, type nor dates, so it is noted as plain 'A'.
test("a patient's studies leave out a namesake of the ID, and an incomplete answer is said to be so", async () => {
  const patient = PatientSearch.key(study('1'))!;
  const studies = [study('1'), study('2', { patient: 'Петрова^Анна' })];
  const result = await search({ patient }, () => ({ studies, error: 'Соединение оборвалось' }));
  expect(result).toMatchObject({ asked: ['A'], studies: [{ studyUid: '1' }], tone: 'error' });
  expect(result.text).toBe('Неполный ответ PACS · Соединение оборвалось');
});

// Where a transfer is recorded its numbers decide: 210 images in the copy are still «150 из 200».
// With 0 images and no transfer there is nothing to compare with, and the copy counts as present.
// A name in Latin letters is no difference, another person's name is.
test.each([
  [200, { count: 200 }, 'В базе'],
  [200, { count: 150 }, 'В базе не полностью: 150 из 200 изобр.'],
  [200, { count: 210, transfer: { got: 150, expected: 200 } }, 'В базе не полностью: 150 из 200 изобр.'],
  [0, { count: 150, transfer: { got: 150, expected: 200 } }, 'В базе не полностью: 150 из 200 изобр.'],
  [0, { count: 3 }, 'В базе'],
  [3, { count: 3, patientName: 'IVANOV IVAN', desc: 'MR Knee' }, 'В базе'],
  [3, { count: 3, patientName: 'Петров Олег' }, 'В базе с другими данными: Петров Олег'],
  [3, { count: 3, desc: 'Колено, правое' }, 'В базе с другими данными: Колено, правое'],
  [0, { count: 3, partialFiles: true }, 'Часть файлов недоступна'],
])('of %i images the copy %j is «%s»', (images, copy, text) => {
  const found = study('1', { images, desc: 'Левое колено' });
  expect(copyRemark(found, { desc: '', ...copy } as StudyListEntry).text).toBe(text);
});
