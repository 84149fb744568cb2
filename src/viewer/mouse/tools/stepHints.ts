/** What a tool asks for, from its first step to its last. */

import { T } from '../../../i18n/language.ts';
import { app, type ToolId } from '../../display/app.ts';
import { showToolHint } from '../../display/hints.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';

/**
 * The place in a list is the number of points already placed. For `tttg`, entry 0 asks for the
 * first point; the first click calls `stepHint` with 1 and so asks for the second. After the
 * fourth there is no entry 4, and `finishMulti` goes back to entry 0 if the tool is still on the
 * left button.
 */
const HINTS: Record<ToolId, string[]> = {
  openCurve: ['Проведите линию с зажатой кнопкой мыши. Для правки потяните точки выделенной кривой.'],
  polyline: ['Ставьте точки вдоль пути. Завершите двойным щелчком или Enter.'],
  pencil: ['Обведите область с зажатой кнопкой мыши. Контур замкнётся автоматически.'],
  perp: ['Две точки — первая линия, ещё две — вторая встанет под прямым углом'],
  axis: ['Две точки — длинная ось, третья — край короткой оси'],
  ctr: [
    'Отметьте два крайних контура сердечной тени.',
    'Отметьте противоположный край сердечной тени.',
    'Теперь отметьте внутренние края грудной клетки на самой широкой линии.',
    '',
  ],
  tttg: [
    'TT-TG 1/4: задняя точка одного мыщелка бедра',
    'TT-TG 2/4: задняя точка другого мыщелка',
    'TT-TG 3/4: самая глубокая точка борозды блока',
    'TT-TG 4/4: пролистайте к бугристости, щёлкните место прикрепления связки надколенника',
  ],
  rvlv: [
    'ПЖ/ЛЖ 1/4: правый желудочек, первая точка самого широкого поперечника: по внутреннему краю, от стенки до перегородки, поперёк длинной оси сердца',
    'ПЖ/ЛЖ 2/4: правый желудочек, вторая точка',
    'ПЖ/ЛЖ 3/4: левый желудочек, первая точка самого широкого поперечника: от перегородки до боковой стенки. Можно на другом срезе',
    'ПЖ/ЛЖ 4/4: левый желудочек, вторая точка',
  ],
};

const ON_LINES = '⌥ Option — измерять и от линии плоскости, не сдвигая её';

/** `step` counts the points that are placed. Where nothing is said about one, the last hint goes on. */
export function stepHint(tool: ToolId, step: number): void {
  // A step past the end of a list gives undefined, and then nothing is shown unless the line hint
  // applies. That one is added at step 0 only, so in ortho mode a measuring tool without texts of
  // its own still shows it.
  const hint = HINTS[tool]?.[step];
  const onLines = app.ortho && step === 0 && BY_ID.has(tool);
  if (hint !== undefined || onLines)
    showToolHint([hint, onLines && ON_LINES].flatMap((text) => (text ? T(text) : [])).join(' · '));
}
