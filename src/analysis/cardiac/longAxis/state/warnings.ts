/** What makes the numbers of the long axes doubtful. */
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { fmt } from '../../shared/format.ts';
import { isModelView } from '../core/landmarkGrid.ts';
import { LA_CONTOUR_VERSION } from './cavities.ts';
import { countedCine, isOutlined, type LaxNumbers, type LaxVolume, type MeasureKey } from './results.ts';

/**
 * NaN stands for a volume that was not found. Comparisons with NaN are false, so a cavity measured
 * in one phase only sets off neither of the two order warnings below.
 */
const ml = (volume: LaxVolume | null) => volume?.v ?? Number.NaN;

/** The two views' lengths, when they are more than a fifth apart. */
function unequalLengths({ views }: LaxNumbers, key: MeasureKey): string[] | undefined {
  // A view without this measure adds nothing to the list. With one length the minimum equals the
  // maximum, and with none Math.min gives Infinity, so neither case counts as unequal. Lengths of
  // 10 and 7.9 cm do, since 7.9 is below 8; 10 and 8 cm do not.
  const lengths = views.flatMap((view) => view[key]?.length ?? []);
  return Math.min(...lengths) < 0.8 * Math.max(...lengths) ? lengths.map((cm) => fmt(cm, 1)) : undefined;
}

/**
 * Each entry of the returned list is either a text or a falsy value left by a failed condition,
 * and the filter at the end keeps the texts in the order written here.
 */
export function warnings(r: LaxNumbers, cines: readonly LongAxisCine[]): string[] {
  const { lv, la } = r;
  // The lengths are compared only when the largest volume is biplane, because the messages below
  // quote two of them, at indexes 0 and 1.
  const lvLengths = lv.max?.biplane && unequalLengths(r, 'lvEd');
  const laLengths = la.max?.biplane && unequalLengths(r, 'laMax');
  const marks = cines.flatMap(({ ph }) => [ph.ed, ph.es]);
  return [
    marks.some((one) => one.la && !one.laEdited && one.laContourVersion !== LA_CONTOUR_VERSION) &&
      'Сохранённый автоматический контур ЛП построен прежним алгоритмом. Обведите ЛП заново и проверьте, что лёгочные вены и ушко исключены.',
    ml(lv.min) >= ml(lv.max) &&
      'КСО не меньше КДО: проверьте, что диастола и систола назначены верно и полость ЛЖ обведена в обеих фазах.',
    ml(la.max) <= ml(la.min) && 'ЛП в систоле ЛЖ не больше, чем в диастоле: проверьте контуры ЛП в обеих фазах.',
    lvLengths &&
      `Длина ЛЖ в диастоле на 4- и 2-камерной расходится больше чем на 20 % (${lvLengths[0]} и ${lvLengths[1]} см): проверьте вид серий и точки кольца.`,
    laLengths &&
      `Длина ЛП в систоле ЛЖ на 4- и 2-камерной расходится больше чем на 20 % (${laLengths[0]} и ${laLengths[1]} см): проверьте контуры ЛП, не ушёл ли контур в вену или ушко.`,
    [lv, la].some(({ max, min, paired }) => max && min && !paired) &&
      'Объёмы в диастоле и систоле найдены по разным плоскостям, поэтому фракция не показана: обведите обе фазы на одной и той же длинной оси.',
    cines.some((cine) => isModelView(cine.view) && isOutlined(cine) && cine !== countedCine(cines, cine.view)) &&
      'Один вид обведён на двух сериях: в расчёте первая из них. Для лишней выберите слева «не учитывать».',
    cines.some(({ view, guessed }) => guessed && isModelView(view)) &&
      'Вид серий определён по положению плоскостей (знак «?» слева): проверьте, что 4- и 2-камерная выбраны верно.',
  ].filter((text) => typeof text === 'string');
}
