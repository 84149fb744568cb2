import { byId } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { onRefreshUi } from '../../display/redraw.ts';
import { listedUnder } from '../../studies/seriesFolders.ts';

/** The series button shows the picture that the active viewport's series has in the series column. */
function drawSeriesIcon(): void {
  const icon = byId<HTMLCanvasElement>('series-icon');
  const { width, height } = icon;
  const context = icon.getContext('2d')!;
  context.fillStyle = '#000';
  context.fillRect(0, 0, width, height);
  const series = app.active?.series;
  const picture = series && listedUnder(series).el?.querySelector<HTMLCanvasElement>('canvas.thumb');
  if (picture) context.drawImage(picture, 0, 0, width, height);
}

export const startSeriesIcon = (): void => onRefreshUi(drawSeriesIcon);
