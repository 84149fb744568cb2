/** Which series are cines along the long axis of the heart, and which view each shows. */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { cineOf, type LongAxisView, namedView } from './planeCines.ts';
import { cineCandidates } from './shortAxisSeries.ts';
import { placedImages, planeCosine, SAME_AXIS_COSINE, unitNormal } from './slices.ts';

export const VIEWS: readonly (readonly [LongAxisView, string])[] = [
  ['4ch', '4-камерная'],
  ['2ch', '2-камерная'],
  ['3ch', '3-камерная'],
  ['', 'не учитывать'],
];

export const viewName = (view: unknown): string => VIEWS.find(([id]) => id === view)?.[1] ?? 'Вид не выбран';

export interface ListedCine {
  s: SeriesRecord;
  st: StudyRecord;
  /** In the order of the heartbeat. */
  images: PlacedImage[];
}

export interface ViewedCine extends ListedCine {
  view: LongAxisView;
  /** The view comes from the position of the plane, and nobody has confirmed it. */
  guessed: boolean;
}

/** The long-axis cines of these studies, in their order. */
export function longAxisCines(studies: readonly StudyRecord[]): ListedCine[] {
  return studies.flatMap((st) => {
    const [shortAxis] = placedImages(cineCandidates([st])[0]?.group[0]?.images ?? []);
    const met = new Set<string>();
    return st.series.flatMap((s) => {
      const images = cineOf(s);
      // The viewer may have split one stored series into several records.
      if (!images || met.has(images[0]!.seriesUid)) return [];
      met.add(images[0]!.seriesUid);
      return shortAxis && planeCosine(shortAxis, images[0]!) > SAME_AXIS_COSINE ? [] : [{ s, st, images }];
    });
  });
}

/** Gives each cine of one study its view: by name, else by how its plane lies. */
export function guessViews(listed: readonly ListedCine[]): ViewedCine[] {
  const cines = listed.map((cine) => {
    const view = namedView(cine.images[0]!.seriesDesc);
    return { ...cine, view, guessed: !view };
  });
  const showing = (view: LongAxisView) => cines.find((cine) => cine.view === view);
  function assign(view: LongAxisView, cost: (image: PlacedImage) => number): void {
    const [best] = cines.filter((cine) => !cine.view).sort((a, b) => cost(a.images[0]!) - cost(b.images[0]!));
    if (best && !showing(view)) best.view = view;
  }
  // The four-chamber plane is the most transverse one, and the two-chamber plane stands across it.
  assign('4ch', (image) => -Math.abs(unitNormal(image)[2]));
  assign('2ch', (image) => planeCosine(image, showing('4ch')!.images[0]!));
  assign('3ch', () => 0);
  return cines;
}
