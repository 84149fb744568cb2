/** What leaves a viewer window: exports, pictures for the clipboard, clips and prints. */
import { addCommands, type Command } from '../kit/commands/commands.ts';
import { closeContext } from '../kit/menu/contextMenu.ts';
import { app } from '../viewer/display/app.ts';
import { onOtherStudy } from '../viewer/display/shown.ts';
import type { Viewport } from '../viewer/display/viewport.ts';
import { Export, provideExport } from './exportModule.ts';
import { snapshot } from './pictures/snapshot.ts';
import { canCopyLayout, copyLayout, exportImage } from './viewer/copyPictures.ts';
import { keyImagesOf } from './viewer/keyPictures.ts';
import { startPickMode } from './viewer/pickMode.ts';
import { printImages } from './viewer/printing.ts';

/** A command for the active viewport, while that shows a series. */
function onSeries(name: string, run: (viewport: Viewport) => unknown, more: Partial<Command> = {}): Command {
  // The extra fields are spread last, so a command can replace the usual condition: copyLayout and
  // the key image prints bring their own enabled.
  return {
    name,
    enabled: () => !!app.active?.series && !!app.active.stack,
    run() {
      closeContext();
      run(app.active!);
    },
    ...more,
  };
}

async function copyClip(viewport: Viewport): Promise<void> {
  // Taken before the module is awaited, so the clip starts from the viewport as it was at the
  // command and not as it is after loading.
  const frozen = snapshot(viewport);
  await (await import('./viewer/clip.ts')).copyClip(frozen);
}

/**
 * Registers the export provider and the commands, and starts the pick mode. The dialog's source
 * and the clip code are imported only on first use.
 */
export function startViewerExport(): void {
  provideExport(({ vp, range = false }) => {
    // The provider can be called with a viewport that shows nothing, which the commands' own
    // condition does not cover; undefined then stands for no source.
    if (!vp.series || !vp.stack) return undefined;
    // This becomes the state that ranges refer to, so it too must precede the import.
    const opening = snapshot(vp);
    return import('./viewer/viewportSource.ts').then(({ viewportSource }) => viewportSource(vp, opening, range));
  });
  // The open dialog describes the study before the change, so it closes with it.
  onOtherStudy(Export.close);
  // Asks for key images in the active viewport's study. It takes the place of the test for a shown
  // series, and printImages tests for the stack itself.
  const withKeys = { icon: 'star', enabled: () => keyImagesOf(app.active).length > 0 } as const;
  addCommands({
    exportDialog: onSeries('Экспорт…', (vp) => Export.open({ vp }), { icon: 'export', key: '⌘E' }),
    exportRange: onSeries('Экспорт части серии…', (vp) => Export.open({ vp, range: true }), { icon: 'export' }),
    clip: onSeries('Скопировать клип для чата', copyClip, { icon: 'clip' }),
    copySnapshot: onSeries('Скопировать снимок', (vp) => exportImage(vp, 'copy'), { icon: 'camera' }),
    saveSnapshot: onSeries('Сохранить снимок как PNG…', (vp) => exportImage(vp, 'png'), { icon: 'export' }),
    copyLayout: onSeries('Скопировать все окна', copyLayout, { icon: 'layout', enabled: canCopyLayout }),
    print: onSeries('Печать', (vp) => printImages(vp, 'one'), { icon: 'print', key: '⌘P' }),
    printAnonymous: onSeries('Печать', (vp) => printImages(vp, 'one-anon'), { icon: 'anon' }),
    printKeys: onSeries('Печать', (vp) => printImages(vp, 'keys'), withKeys),
    printKeysAnonymous: onSeries('Печать', (vp) => printImages(vp, 'keys-anon'), { ...withKeys, icon: 'anon' }),
  });
  startPickMode();
}
