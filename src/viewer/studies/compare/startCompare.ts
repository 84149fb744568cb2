import { addCommands } from '../../../kit/commands/commands.ts';
import { provide } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { pressCompare } from './compareButton.ts';
import { compareAnchor, syncCompare } from './compareScroll.ts';
import { seriesPicked, stopCompare } from './comparison.ts';
import { setFuseMode } from './fuseMode.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    compareAnchor: typeof compareAnchor;
    syncCompare: typeof syncCompare;
    seriesPicked: typeof seriesPicked;
    stopCompare: typeof stopCompare;
  }
}

export function startCompare(): void {
  provide('compareAnchor', compareAnchor);
  provide('syncCompare', syncCompare);
  provide('seriesPicked', seriesPicked);
  provide('stopCompare', stopCompare);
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
      enabled: () => !!app.fuseMode || !!app.active?.series,
      on: () => !!app.fuseMode,
      run: () => setFuseMode(!app.fuseMode),
    },
  });
}
