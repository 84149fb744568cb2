/** Other looks at the vessel: a section of it, the view along one of its diameters, the 3D view. */

import { cross, direction, dot } from '../../../base/geometry/vectors.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { cprLevelMoved } from '../../../reformat/curved/levels.ts';
import { cprRebuild } from '../../../reformat/curved/rebuild.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { View3d } from '../../../reformat/render3d/view3d.ts';
import { tubeAround } from '../core/tube.ts';
import { finishedVessel } from './outlining.ts';
import { hasLine, shownLine, shownLumen, state, storeLine } from './state.ts';

/** A turn that leaves more of the offset than this went the wrong way round. */
const NO_NEARER = 0.7;

export function showSection(s: number): void {
  const line = shownLine();
  if (!line) return;
  Cpr.sec!.index = Math.min(s, line.idx.length - 1);
  Cpr.sec!.draw();
  cprLevelMoved();
}

/** Turns the straightened view until it cuts through the narrowest or the widest diameter of the shown section. */
export async function turnTo(which: 'min' | 'max'): Promise<void> {
  const [lumen, line] = [shownLumen(), shownLine()];
  if (!lumen || !line) {
    showStatus('Сначала выберите сечение, где просвет обведён');
    return;
  }
  const stillOn = thisSession();
  const diameter = direction(...(which === 'min' ? lumen.dminLine : lumen.dmaxLine));
  const sample = line.idx[Cpr.sec!.index]!;
  const offsetNow = () => {
    const { U, T } = shownLine() ?? line;
    const [across, along] = [U[sample] ?? diameter, T[sample] ?? diameter];
    return Math.atan2(dot(cross(across, diameter), along), dot(across, diameter));
  };
  const [before, offset] = [Cpr.angle, offsetNow()];
  for (const sign of [1, -1]) {
    Cpr.angle = Math.round(((before + (sign * offset * 180) / Math.PI + 540) % 360) - 180);
    await cprRebuild();
    if (!stillOn()) return;
    if (Math.abs(Math.sin(offsetNow())) <= NO_NEARER * Math.abs(Math.sin(offset))) break;
  }
  showStatus(
    which === 'min'
      ? `Вид повёрнут к наименьшему поперечнику: ${Cpr.angle}°`
      : `Вид повёрнут к наибольшему поперечнику: ${Cpr.angle}°`,
  );
}

export async function show3d(): Promise<void> {
  finishedVessel();
  storeLine();
  const drawn = state.vessels.filter(hasLine);
  if (!drawn.length) {
    showStatus('Сначала проведите осевую линию');
    return;
  }
  const stillOn = thisSession();
  const overlay = {
    lines: drawn.map(({ pts }) => pts),
    tube: drawn.flatMap(({ pts, Q }) => tubeAround(pts, Q)),
    at: shownLumen()?.centre,
  };
  await View3d.open(Cpr.series!, 'vr');
  if (stillOn() && View3d.visible) View3d.setVessel(overlay);
}
