/** Which point comes next in measurements that take four of different kinds. */
import type { ToolId } from '../../display/app.ts';
import { showToolHint } from '../../display/hints.ts';
import { T } from '../../i18n/language.ts';

/**
 * A text's place in its list is the number of points already placed, so the order must follow the
 * order of the clicks.
 */
const HINTS: Record<ToolId, string[]> = {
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

/** `step` counts the points that are placed. */
export function stepHint(tool: ToolId, step: number): void {
  // Step 0 gives the "1/4" text and step 3 the "4/4" one; step 4, or a tool without a list, gives
  // undefined.
  const hint = HINTS[tool]?.[step];
  // Without a text nothing is called, so a hint already on show is not replaced from here.
  if (hint) showToolHint(T(hint));
}
