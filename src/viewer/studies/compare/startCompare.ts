/*
 * Ties comparing and overlaying of studies to the viewer's events and commands. A call of
 * startCompare subscribes the handlers, so scrolling, picking a series and changing the layout
 * reach the comparison, then adds two toggles that read their state from `app`.
 */
import { addCommands } from '../../../kit/commands/commands.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { pressCompare } from './compareButton.ts';
import { anchorAnew, syncCompare } from './compareScroll.ts';
import { followLayout, seriesPicked } from './comparison.ts';
import { setFuseMode } from './fuseMode.ts';

export function startCompare(): void {
  viewerEvents.on('planeChanged', anchorAnew);
  // A step that moved nothing leaves the other viewports alone.
  viewerEvents.on('sliceStepped', (viewport, moved) => moved && syncCompare(viewport));
  viewerEvents.on('seriesPicked', seriesPicked);
  viewerEvents.on('beforeLayout', followLayout);
  addCommands({
    compare: {
      name: 'Сравнить с другим исследованием',
      label: 'Сравнить',
      icon: 'compare',
      menu: true,
      on: () => !!app.compare,
      run: (button) => void pressCompare(button!),
    },
    fusion: {
      name: 'Наложить другую серию',
      label: 'Наложение',
      icon: 'overlay',
      // While an overlay is on, the command stays enabled even without an active series, so that
      // it can be switched off.
      enabled: () => !!app.fuseMode || !!app.active?.series,
      on: () => !!app.fuseMode,
      run: () => setFuseMode(!app.fuseMode),
    },
  });
}
