/*
 * Describes the measurement of both ventricles that the launcher offers for CT. The measuring code
 * itself is imported when the doctor runs the offer on a viewport.
 */
import type { ProgramEntry } from '../../../viewer/launcher/programEntry.ts';

export const program: ProgramEntry = {
  name: 'ПЖ/ЛЖ автоматически (бета)',
  offers: {
    // A function, because it reads `program.name`, and `program` has no value yet while this
    // literal is being built.
    ct: () => [
      {
        id: 'ct-rvlv',
        icon: 'heart',
        name: program.name,
        title:
          'КТ грудной клетки с контрастом: программа сама находит оба желудочка, поворачивает окно в плоскость, близкую к четырёхкамерной, и ставит линии их самых широких поперечников. Линии можно поправить за концы. Бета: программа может ошибаться (без контраста, при необычной анатомии, после операций). Число справочное: проверьте положение обеих линий на снимке',
        order: 2,
        run: async (viewport) => (await import('./heartRatio.ts')).findRatio(viewport),
      },
    ],
  },
};
