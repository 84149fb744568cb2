/** Opens the elements of a viewport's images. */

import { tagWindow } from '../../dicom/tags/tagWindow.ts';
import { T } from '../../i18n/language.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { app } from '../display/app.ts';
import { shownDescription } from '../display/names.ts';
import { onOtherStudy } from '../display/shown.ts';
import type { Viewport } from '../display/viewport.ts';

/**
 * Lists the files of a series in the tag window and keeps window and viewport in step. In the
 * native plane it starts at the viewport's index; in another plane that index counts other slices,
 * so the middle file is taken, 20 of 40. The command acts on the active viewport.
 */
export function showTags(viewport: Viewport): void {
  const { series, orientation, slab, index } = viewport;
  if (!series) return;
  const { images, number } = series;
  const own = orientation === 'native';
  tagWindow?.show({
    files: images.map(({ filePath }) => filePath),
    index: own ? index : Math.floor(images.length / 2),
    label: `${shownDescription(series) || T('Серия')} (${number})`,
    // Turns the window's position into a relative step: file 7 with the viewport at 4 steps by 3.
    onStep: (at) => {
      // Slices of a slab or of another plane have no file of their own.
      if (own && slab.mode === 'none' && viewport.series === series) viewport.step(at - viewport.index);
    },
  });
}

export function startTags(): void {
  onOtherStudy(() => tagWindow?.close());
  addCommands({
    tags: {
      name: 'Все теги DICOM',
      icon: 'tags',
      key: '⌘I',
      enabled: () => !!app.active?.series,
      run: () => showTags(app.active!),
    },
  });
}
