/*
 * Makes comparison available to the rest of the page. Its functions are put in the registry under
 * fixed names, where other modules reach them through use without importing them, and two commands
 * are added for comparing studies and overlaying series. Whether a command is on is read from app
 * at each call, so no state is kept here.
 */
import { app } from '../../display/app.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { provide, use } from '../../kit/registry.ts';
import { pressCompare } from './compareButton.ts';
import { compareAnchor, syncCompare } from './compareScroll.ts';
import { compareWithStored } from './compareStored.ts';
import { compareRegrouped, compareWith, seriesPicked, stopCompare } from './comparison.ts';
import { setFuseMode } from './fuseMode.ts';

/**
 * Taking the types from the functions themselves keeps the registry in step when a signature
 * changes.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    compareWith: typeof compareWith;
    compareWithStored: typeof compareWithStored;
    compareAnchor: typeof compareAnchor;
    syncCompare: typeof syncCompare;
    seriesPicked: typeof seriesPicked;
    stopCompare: typeof stopCompare;
    compareRegrouped: typeof compareRegrouped;
  }
}

export function startCompare(): void {
  provide('compareWith', compareWith);
  provide('compareWithStored', compareWithStored);
  provide('compareAnchor', compareAnchor);
  provide('syncCompare', syncCompare);
  provide('seriesPicked', seriesPicked);
  provide('stopCompare', stopCompare);
  provide('compareRegrouped', compareRegrouped);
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
      // Offered only when a module has provided 'Fusion'.
      offered: () => !!use('Fusion'),
      on: () => !!app.fuseMode,
      run: () => setFuseMode(!app.fuseMode),
    },
  });
}
