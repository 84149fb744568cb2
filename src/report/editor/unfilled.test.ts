// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { StudyRecord } from '../../base/records/series.ts';
import { answerTo } from './choices.ts';
import { contrast } from './contrast.ts';
import { type Piece, piecesOfTemplate } from './markup.ts';
import { leavingText, settle } from './unfilled.ts';

const leavingOf = (text: string, ...measured: number[]) => {
  let at = 0;
  const pieces = piecesOfTemplate(text).map((piece): Piece => {
    if (typeof piece === 'string' || !('tpl' in piece)) return piece;
    const value = measured[at++];
    return value ? { ...piece, vals: [value] } : piece;
  });
  const { cuts, asks } = settle(pieces, text);
  return `${asks ? '? ' : ''}${leavingText({ pieces, cuts }).trim()}`;
};

test('the planes are counted in the study, without its localizer', () => {
  const series = (normal: number[], desc = 'T2') => ({
    desc,
    images: Array.from({ length: 9 }, () => ({
      rowDir: [
        [0, 1, 0],
        [1, 0, 0],
        [1, 0, 0],
      ][normal.indexOf(1)],
      colDir: [
        [0, 0, -1],
        [0, 0, -1],
        [0, 1, 0],
      ][normal.indexOf(1)],
    })),
  });
  const study = { desc: '', series: [series([1, 0, 0]), series([0, 0, 1]), series([0, 1, 0], 'Localizer')] };
  const options = ['в трёх плоскостях', 'в двух плоскостях', 'в одной плоскости'];
  expect(options[answerTo(options, '', [], study as unknown as StudyRecord)]).toBe('в двух плоскостях');
});

test.each<[template: string, leaving: string, ...measured: number[]]>([
  ['МРТ выполнена ⟨в двух плоскостях|в одной плоскости⟩ в режиме Т1-ВИ.', 'МРТ выполнена в режиме Т1-ВИ.'],
  ['Третий желудочек шириной ⟦4 мм⟧.', ''],
  ['Не сужен, сагиттальный размер на уровне L4 — ⟦16 мм⟧.', 'Не сужен.'],
  ['Симметричны, толщиной справа ⟦3 мм⟧, слева ⟦3 мм⟧, сигнал не изменён.', 'Симметричны, сигнал не изменён.'],
  ['Размерами ⟦70×28 мм⟧, стенка не утолщена.', 'Стенка не утолщена.'],
  // As its neighbours in a form of the clinic.
  ['не увеличена, размеры ⟦150 мм⟧.', 'не увеличена.'],
  ['Шейка длиной ⟦35 мм⟧, цервикальный канал не расширен.', 'Цервикальный канал не расширен.'],
  ['Печень не увеличена (КВР ⟦150 мм⟧), контуры ровные.', 'Печень не увеличена, контуры ровные.'],
  ['Увеличена, объёмом ⟦45⟧ мл, контуры ровные.', 'Увеличена, контуры ровные.'],
  ['Почка расположена ____, контуры ровные.', 'Контуры ровные.'],
  // What follows speaks of the part that the number was about.
  ['Общий жёлчный проток диаметром ⟦5 мм⟧, без дефектов.', 'Общий жёлчный проток без дефектов.'],
  ['Толщина эндометрия ⟦7 мм⟧, не увеличена.', ''],
  ['Правая почка размерами ⟦110×50 мм⟧, левая ⟦110×50 мм⟧, не изменены.', ''],
  // A finding outlives its size.
  ['Определяется киста размером ⟦12 мм⟧ с чёткими контурами.', 'Определяется киста с чёткими контурами.'],
  ['Симметричны, шириной справа ⟦5 мм⟧, слева ⟦5 мм⟧.', 'Симметричны, шириной справа 6 мм.', 6],
  ['Симметричны, шириной справа ⟦5 мм⟧, слева ⟦5 мм⟧.', '? Симметричны, шириной справа — мм, слева 6 мм.', 0, 6],
  ['Размерами ⟦70×28 мм⟧, стенка не утолщена.', '? Размерами 44×… мм, стенка не утолщена.', 44],
  ['МРТ ⟨правого|левого⟩ коленного сустава выполнена.', 'МРТ коленного сустава выполнена.'],
  ['КТ выполнена ⟨без контрастирования|с контрастированием⟩.', 'КТ выполнена.'],
  ['МРТ выполнена ⟨в двух плоскостях|в одной плоскости⟩ ⟨в режимах Т1-ВИ и DWI⟩.', 'МРТ выполнена.'],
  ['⟨Участков ограничения диффузии не выявлено⟩.', ''],
  ['В положении ⟨антефлексии|ретрофлексии⟩, тело размерами ⟦50×40 мм⟧.', ''],
  ['МР-картина ⟨интерсфинктерного|транссфинктерного⟩ свища.', 'МР-картина свища.'],
  ['Определяется ⟨медианная|парамедианная⟩ протрузия.', '? Определяется медианная/парамедианная протрузия.'],
])('«%s» says "%s"', (template, leaving, ...measured) => {
  expect(leavingOf(template, ...measured)).toBe(leaving);
});

test("what the doctor typed never goes with the template's clause", () => {
  const typed = piecesOfTemplate('Резко деформирован, третий желудочек и водопровод шириной ⟦4 мм⟧.');
  expect(settle(typed, 'Третий желудочек шириной ⟦4 мм⟧.')).toMatchObject({ asks: true });
});

const SIDES = ['правого', 'левого'];
const FISTULA = ['интерсфинктерного', 'транссфинктерного'];
const CONTRAST = ['без контрастирования', 'с внутривенным контрастированием'];

test.each([
  ['Gadovist 7.5 ml', 'with'],
  ['NONE', ''],
  ['ORAL', ''],
  ['Oral & IV', 'with'],
  ['', ''],
])('files that name "%s" tell of contrast: "%s"', (contrastAgent, given) => {
  const series = [{ desc: 't1', images: [{ contrastAgent }] }];
  expect(contrast([], { desc: '', series } as unknown as StudyRecord)).toBe(given);
});

test.each<[options: string[], said: string, study: string, answer: string | undefined]>([
  [SIDES, 'мрт левого коленного сустава\nсвязки целы', 'Knee', 'левого'],
  [SIDES, 'разрыв мениска\nколенный сустав справа без выпота', '', 'правого'],
  [SIDES, 'киста в левом отделе, правая связка утолщена', 'Knee', undefined],
  [SIDES, '', 'KNEE_RIGHT', 'правого'],
  [SIDES, '', 'Lt knee', 'левого'],
  [SIDES, 'МРТ правого коленного сустава', 'Knee L', 'правого'],
  [SIDES, '', 'Knee R + L', undefined],
  [CONTRAST, 'кт головного мозга без контраста', '', CONTRAST[0]],
  [CONTRAST, 'исследование с болюсным контрастированием', '', CONTRAST[1]],
  [CONTRAST, 'мрт гипофиза до и после введения контраста', '', CONTRAST[1]],
  [CONTRAST, 'мрт печени с усилением', '', CONTRAST[1]],
  [CONTRAST, 'узел 9 мм', 'МРТ малого таза с к/у', CONTRAST[1]],
  [CONTRAST, 'узел 9 мм', 'МРТ малого таза без к/у', undefined],
  [CONTRAST, 'очаг без накопления контраста', '', CONTRAST[1]],
  [CONTRAST, 'при нативном исследовании камней нет, в экскреторную фазу дефектов нет', '', CONTRAST[1]],
  [CONTRAST, 'исследование выполнено без контрастного усиления', '', CONTRAST[0]],
  [CONTRAST, 'узел с накоплением по краю', 'МРТ мозга без контраста', CONTRAST[1]],
  [CONTRAST, 'накопления жидкости и железа нет, железо не накапливается', '', undefined],
  [CONTRAST, 'киста печени\nрекомендована мрт с контрастированием', '', undefined],
  [CONTRAST, 'менингиома серпа мрт с контрастом в плановом порядке', '', undefined],
  [CONTRAST, 'заключение рак лёгкого\nконсультация онколога\nкт с контрастом', '', undefined],
  [CONTRAST, 'участок с усилением сигнала', '', undefined],
  [CONTRAST, 'очаг активно копит контраст', '', CONTRAST[1]],
  [CONTRAST, 'мрт мозга с внутривенным контрастом', '', CONTRAST[1]],
  [CONTRAST, 'контраст серого и белого вещества сохранён', '', undefined],
  [CONTRAST, 'без контрастирования\nпотоки по фазовому контрасту, фазово-контрастная мрт', '', CONTRAST[0]],
  [CONTRAST, 'киста яичника', 'МРТ малого таза с контрастированием', CONTRAST[1]],
  [CONTRAST, 'нативная плотность узла 34 единицы', 'Abdomen^3Phase', CONTRAST[1]],
  [CONTRAST, 'узел 17 мм без контраста 4 единицы', 'КТ живота с контрастированием', CONTRAST[1]],
  [CONTRAST, 'в селезёнке участок без контраста', '', undefined],
  [CONTRAST, 'киста 5 мм, контраст не вводили', '', CONTRAST[0]],
  [CONTRAST, 'в портальную фазу два очага', '', CONTRAST[1]],
  [CONTRAST, 'по сравнению с прошлым годом 4 новых очага, 2 из них накапливают контраст', '', CONTRAST[1]],
  [CONTRAST, 'киста почки', 'КТ живота с пероральным контрастированием', undefined],
  [CONTRAST, 'гематома прежняя', 'КТ головы контроль', undefined],
  [FISTULA, 'чрессфинктерный свищ, абсцесс в межсфинктерном пространстве', '', 'транссфинктерного'],
  [FISTULA, 'свищ на 6 часах', '', undefined],
  [
    ['прямой проекции', 'прямой и боковой проекциях'],
    'снимок в прямой и боковой проекциях',
    '',
    'прямой и боковой проекциях',
  ],
  [['1', '2'], 'диффузные изменения PI-RADS 2', '', '2'],
  [['сохранён', 'сглажен'], 'лордоз сглажен', '', undefined],
])('of %j, «%s» in the study "%s" answers %s', (options, said, desc, answer) => {
  const study = { desc, series: [] as unknown[] } as StudyRecord;
  expect(options[answerTo(options, ' коленного сустава', [said], study)]).toBe(answer);
});
