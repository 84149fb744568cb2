/** The plane of the active viewport. */

import type { Orientation } from '../../base/records/volumes.ts';
import { T } from '../../i18n/language.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { showStatus } from '../../kit/status/status.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { app } from '../display/app.ts';
import { leaveModes } from '../display/modes.ts';
import { refreshUi } from '../display/redraw.ts';
import { keepInSight } from '../display/viewport/inSight.ts';
import { showOneSeries } from '../studies/blocks/askBlock.ts';

/**
 * Turns the active viewport to the asked plane and redraws only when the viewport reports success.
 * Any plane but the native one first needs showOneSeries to agree; if it does not, nothing
 * changes, and the 3d modes are not left either.
 */
async function setOrientation(plane: Orientation): Promise<void> {
  const { active } = app;
  if (!active?.series || (plane !== 'native' && !(await showOneSeries(active)))) return;
  leaveModes('3d');
  // Worked out before the wait, for the series that the command was given on. It decides
  // afterwards whether a failure is explained by the lack of a volume.
  const formsVolume = volumeGeometry(active.series) !== null;
  // Must be taken while the old plane is still shown; the function it returns is run once the new
  // plane is set, before the drawing.
  const showInSight = keepInSight(active);
  if (await active.setOrientation(plane)) {
    showInSight();
    active.draw();
    refreshUi();
  }
  // Otherwise another plane was asked for meanwhile, or the viewport has said what went wrong.
  else if (!formsVolume)
    showStatus(
      T(
        'Реконструкция недоступна: серия не образует единый объём (разные размеры или ориентации, неравномерный шаг, повторы срезов)',
      ),
    );
}

export function startPlanes(): void {
  addCommands({
    axial: { name: 'Аксиальная плоскость', label: 'Акс', run: () => void setOrientation('axial') },
    coronal: { name: 'Корональная плоскость', label: 'Кор', run: () => void setOrientation('coronal') },
    sagittal: { name: 'Сагиттальная плоскость', label: 'Саг', run: () => void setOrientation('sagittal') },
    native: { name: 'Исходная плоскость', label: 'Исх', run: () => void setOrientation('native') },
  });
}
