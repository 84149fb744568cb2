/** The programs that a study can be opened in. Whether a study suits one is for the window that opens it to say. */

import type { ProgramMode, ViewerOpenOptions } from '../../base/records/opening.ts';
import { type IconName, iconPath } from '../../kit/look/icons.ts';

export interface StudyProgram {
  id: string;
  name: string;
  img: IconName;
  /** A second, smaller line. */
  sub: string;
  /** The plain viewer has none. */
  mode?: ProgramMode;
  run?: ViewerOpenOptions['run'];
  beta?: true;
}

/** A heading; with `only`, it and its programs are for studies with that modality. */
interface ProgramGroup {
  group: string;
  only?: string;
}

type Row = StudyProgram | ProgramGroup;

const program = (id: ProgramMode, img: IconName, name: string, sub: string): StudyProgram => ({
  id,
  name,
  img,
  sub,
  mode: id,
});

const ROWS: Row[] = [
  { id: 'view', name: 'Просмотр', img: 'viewer', sub: 'Все серии, MPR и 3D, измерения, описание' },
  { group: 'Сердце и сосуды' },
  { ...program('vurare', 'heart', 'Quillora Vurare', 'Объёмы и фракция выброса по кино сердца'), beta: true },
  program('angio', 'angio', 'Многофазная ангиография', 'MIP каждой фазы, 3D по фазам, время прихода контраста'),
  { ...program('vessels', 'vessel', 'Сосуды', 'Стенозы, аневризмы, сечения вдоль сосуда'), beta: true },
  { group: 'Перфузия, диффузия, динамика' },
  program('perf', 'perf', 'Перфузия мозга (DSC)', 'Карты CBV, CBF, MTT, Tmax, TTP'),
  program('adc', 'adc', 'Диффузия и ADC', 'Карта ADC, гистограмма'),
  program('tic', 'curve', 'График накопления', 'Кривая сигнала по фазам в ROI'),
  program('subtract', 'subtract', 'Субтракция', 'Контраст минус натив: динамика или вручную'),
  { group: 'Количественный анализ', only: 'MR' },
  program(
    'liver',
    'hist',
    'Quillora Dixon Q',
    'Жир и R2* печени: вода, жир, доля жира, R2* и T2*, в фазе и противофазе',
  ),
  { group: 'Реконструкции' },
  program('ortho', 'mpr', 'MPR', 'Три плоскости, косые плоскости'),
  program('cpr', 'cpr', 'Криволинейная MPR', 'Выпрямить сосуд или позвоночник'),
  program('mip', 'mip3d', '3D MIP', 'Объёмный MIP'),
  program('vr', 'vr', 'Объёмный рендеринг (VR)', 'Объём с прозрачностью'),
  { group: 'КТ', only: 'CT' },
  {
    id: 'lungs',
    name: 'Лёгкие: объём и плотность',
    img: 'lungs',
    sub: 'Доля ниже −950 HU',
    mode: 'run',
    run: 'ct-lungs',
  },
  {
    id: 'dose',
    name: 'Доза серии',
    img: 'dose',
    sub: 'CTDIvol, DLP, эффективная доза',
    mode: 'run',
    run: 'ct-dose',
  },
];

let installed: readonly string[] = [];

export const StudyPrograms = {
  /** The programs of this build, by the names of their entry files. Only their rows are offered. */
  install(ids: readonly string[]): void {
    installed = ids;
  },
  /** The rows for a study, by the codes of its modalities: a list, or a text with commas between them. */
  list(modalities: readonly string[] | string | undefined): Row[] {
    const codes = typeof modalities === 'string' ? modalities.split(/,\s*/) : (modalities ?? []);
    let offered = true;
    return ROWS.filter((row) => {
      if ('group' in row) offered = !row.only || codes.includes(row.only);
      return offered;
    });
  },
  /** Of these the installed programs, without empty groups. */
  offered(modalities: readonly string[] | string | undefined): Row[] {
    const rows = StudyPrograms.list(modalities).filter(
      (row) => 'group' in row || !row.mode || installed.includes(row.id),
    );
    const isProgram = (row: Row | undefined) => row !== undefined && !('group' in row);
    return rows.filter((row, i) => isProgram(row) || isProgram(rows[i + 1]));
  },
  find: (id: string): StudyProgram | undefined => ROWS.find((row): row is StudyProgram => 'id' in row && row.id === id),
  /** The program that an order for a window means. */
  idOf: ({ mode = 'run', run }: ViewerOpenOptions): string =>
    (run && ROWS.find((row): row is StudyProgram => 'id' in row && row.mode === mode && row.run === run)?.id) ?? mode,
  /** The picture of a program in the theme of the page. */
  icon: ({ img }: StudyProgram): string => iconPath(img),
};
