/** One CT volume at several moments of the heart cycle, each a series of its own. */
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { joined } from './labels.ts';
import { areDistinct, groupBy } from './lists.ts';

/** GE names its reconstructions by a percentage too: "ASIR-V 50%". */
const PERCENT = /(?<!asir[- ]?v?[- ]?|\d)(\d{1,3}(?:\.\d+)?)\s?%/i;

/** Of the R-R interval. */
function percentOf({ images, desc }: SeriesRecord): number {
  // A percentage in the header of the first image wins over one in the description. With neither
  // the result is NaN, which `joinCardiacPhases` filters out.
  return images[0]!.cardiacPct ?? Number(PERCENT.exec(desc)?.[1] ?? Number.NaN);
}

export function joinCardiacPhases(list: SeriesRecord[]): void {
  const candidates = list.filter(
    (record) =>
      record.modality === 'CT' &&
      !record.phases &&
      !record.localizer &&
      record.images.length > 1 &&
      Number.isFinite(percentOf(record)),
  );
  // "CTA 40%" and "CTA 75%" both leave "CTA " once the percentage is cut, so they share a key if
  // image count and rounded row direction agree too.
  const groups = groupBy(candidates, ({ desc, images }) => {
    const direction = images[0]!.rowDir?.map((part) => part.toFixed(2));
    return [desc.replace(PERCENT, ''), images.length, direction].join('|');
  });
  for (const phases of groups.values()) {
    // Two series at the same percentage leave the whole group unjoined, as their order would be
    // arbitrary.
    if (phases.length > 1 && areDistinct(phases.map(percentOf))) join(phases);
  }
}

function join(phases: PhaseList): void {
  phases.sort((a, b) => percentOf(a) - percentOf(b));
  phases.forEach((phase, i) => {
    const name = phase.desc
      .replace(PERCENT, '')
      .replace(/\s{2,}/g, ' ')
      .trim();
    phase.desc = joined(name, `фаза ${Number(percentOf(phase).toFixed(1))}% R-R`);
    // All phases share this one sorted array, so `phaseIndex` holds only while nobody reorders it.
    phase.phases = phases;
    phase.phaseIndex = i;
    phase.phaseTime = null;
    phase.cardiac = true;
  });
}
