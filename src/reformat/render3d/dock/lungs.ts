/** The lungs as surfaces in the docked view. They are found once for each dock. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { changeAppearance } from '../frames.ts';
import { rayCaster } from '../gpu/context.ts';
import { LUNG_DISPLAYS, type LungDisplay, type LungVoxels, lungTextureData } from '../scene/lungTexture.ts';
import { type Dock, refreshControls, view } from '../state.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** Of the CT lung analysis. Null when it was cancelled or found none; the reason went to `progress`. */
    lungMask(
      series: SeriesRecord,
      options: { slices: readonly ImageRecord[]; progress(text: string): void; cancelled(): boolean },
    ): Promise<LungVoxels | null>;
  }
}

const { bones, both, right, left } = LUNG_DISPLAYS;
/** Almost from the front. */
const LUNG_CAMERA = { yaw: -0.18, pitch: 0.14, panX: 0, panY: 0 };

export async function chooseLungs(side: LungDisplay): Promise<void> {
  const { dock } = view;
  if (!dock) return;
  if (side !== bones && !dock.lung) {
    dock.findingLungs = side;
    refreshControls();
    const found = await Progress.track('lungs', 'Поиск лёгких', findLungs(dock));
    dock.findingLungs = undefined;
    refreshControls();
    if (!found || view.dock !== dock) return;
  }
  const separate = dock.lung?.separate;
  if (side !== bones && view.st.lungSide === bones) Object.assign(view.cam, LUNG_CAMERA);
  changeAppearance({ lungSide: !separate && (side === right || side === left) ? both : side });
  if (side === bones) showStatus('');
  else if (separate) showStatus('Лёгкие выделены по плотности. Сверьте границы со срезами');
  else showStatus('Не удалось надёжно разделить правое и левое лёгкое');
}

/** False when the status line tells why there are none; undefined when the dock has closed meanwhile. */
async function findLungs(dock: Dock): Promise<boolean | undefined> {
  const { series, srcVol, vol } = view;
  const cancelled = () => view.dock !== dock;
  const progress = (text: string) => cancelled() || showStatus(text);
  try {
    const mask = await use('lungMask')!(series!, { slices: srcVol!.slices, progress, cancelled });
    const lung = mask && (await lungTextureData(mask, vol!));
    if (cancelled()) return;
    if (!mask) return false;
    if (!lung) throw new Error('Лёгкие не найдены');
    rayCaster()?.textures.setLungs(lung);
    dock.lung = lung;
    return true;
  } catch (error) {
    progress((error as Error).message);
    return false;
  }
}
