/** A graph that has nothing to show yet puts the tool for it into the doctor's hand and says what to draw. */
import { showHint } from '../../kit/status/status.ts';
import { app, type ToolId } from '../display/app.ts';
import { measureList } from '../measurements/lists/viewportLists.ts';
import { isClosed } from '../measurements/shapes/tools.ts';
import { setTool } from '../workspace/tools/toolChoice.ts';
import type { ChartSource } from './records.ts';

const ASKED: Record<ChartSource, [tool: ToolId, text: string]> = {
  line: ['length', 'Проведите линию на снимке мышью: инструмент уже выбран'],
  region: ['oval', 'Нарисуйте эллипс на снимке мышью: инструмент уже выбран'],
};

export const drawn = (source: ChartSource): number =>
  app.viewports.flatMap(measureList).filter((mark) => (source === 'line' ? mark.type === 'length' : isClosed(mark)))
    .length;

/** `isAsked` tells whether the graph still waits for it. */
export function askToDraw(source: ChartSource, isAsked = () => true): void {
  const [tool, text] = ASKED[source];
  const before = drawn(source);
  setTool(tool);
  showHint(text, () => isAsked() && app.tools.left === tool && drawn(source) === before);
}
