/**
 * The spine is scanned in axial blocks, each through one disc or a few. They are read as one scroll from head to feet,
 * which joins the study beside them.
 */

import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { areaGroup, findArea, hangArea } from '../../../dicom/recognising/bodyAreas.ts';
import { axialBlockKey } from './blockKey.ts';
import { joinByLevel } from './byLevel.ts';
import { joinByNumber } from './byNumber.ts';
import { earlierScrolls } from './earlierScrolls.ts';
import { attachBlocks, type JoinedBlocks, joinedScroll } from './scroll.ts';

/** Blocks of one source are stacks of one stored series. */
const sourceOf = ({ images: [first] }: SeriesRecord) => JSON.stringify([first?.seriesUid, first?.seriesNumber]);
const bySource = (series: SeriesRecord[]) => [...groupBy(series, sourceOf).values()];

function isPlain(series: SeriesRecord): boolean {
  const { localizer, phases, bGroup, echoGroup, derived, snapshots, rotation, blocks, blockOf, images } = series;
  const special = localizer || phases || bGroup || echoGroup || derived || snapshots || rotation || blocks || blockOf;
  return !special && images.length > 0;
}

/** Empty when nothing tells it. */
function sectionOf({ images: [first] }: SeriesRecord, ofStudy: string): string {
  return areaGroup(findArea(first?.bodyPart ?? '')) || ofStudy;
}

/** The key that all images of the series share; empty when they don't. */
function commonKey({ images }: SeriesRecord): string {
  const key = axialBlockKey(images[0]!);
  return images.every((image) => axialBlockKey(image) === key) ? key : '';
}

const framesOf = ({ images }: SeriesRecord) => new Set(images.map(({ frameOfReference }) => frameOfReference)).size;

function joinOneKey(series: SeriesRecord[]): JoinedBlocks[] {
  const whole = joinByLevel(series);
  if (whole) return [whole];
  const sources = bySource(series);
  return sources.length > 1 ? sources.map(joinByLevel).filter((joined) => joined !== null) : [];
}

/**
 * Marks on an earlier scroll were kept under the UID of any of its series, depending on the order in which the files
 * came. All of them lead to the same images.
 */
function earlierOrder(study: StudyRecord, scroll: SeriesRecord, earlier: SeriesRecord[]): Map<string, number[]> {
  const places = new Map(scroll.images.map((image, i) => [image, i]));
  const order = new Map<string, number[]>();
  for (const { uid: named, images, blocks } of earlier) {
    const repeated = images.some((image, i) => i > 0 && image.position?.[2] === images[i - 1]!.position?.[2]);
    if (repeated || !images.every((image) => places.has(image))) continue;
    // A single slice may lie above the block that the scroll is named after.
    const source = sourceOf(blocks!.find(({ uid }) => `${uid}#blocks` === named)!);
    const own = study.series.filter((series) => !series.blocks && sourceOf(series) === source);
    if (!own.every((series) => blocks!.includes(series))) continue;
    for (const { uid } of own)
      order.set(
        `${uid}#blocks`,
        images.map((image) => places.get(image)!),
      );
  }
  return order;
}

export function mergeBlocks(study: StudyRecord): void {
  const earlier = earlierScrolls(study);
  const ofStudy = areaGroup(hangArea(study));
  const spinal = study.series.filter((one) => one.modality === 'MR' && ['spine', ''].includes(sectionOf(one, ofStudy)));

  const attach = (joined: JoinedBlocks, byScannerNumber: boolean) => {
    const scroll = joinedScroll(joined, byScannerNumber);
    const order = earlierOrder(study, scroll, earlier);
    if (order.size) scroll.legacyNativeOrder = order;
    attachBlocks(study, scroll);
  };

  for (const scroll of earlier)
    if (!scroll.blocks!.some((block) => spinal.includes(block))) attachBlocks(study, scroll);
  for (const blocks of bySource(spinal)) {
    if (sectionOf(blocks[0]!, ofStudy) !== 'spine') continue;
    for (const block of blocks) if (framesOf(block) > 1) block.geometry = null;
    const joined = blocks.length > 1 && blocks.every(isPlain) ? joinByNumber(blocks) : null;
    if (joined) attach(joined, true);
  }
  for (const [key, series] of groupBy(spinal.filter(isPlain), commonKey))
    if (key && series.length > 1) for (const joined of joinOneKey(series)) attach(joined, false);
}
