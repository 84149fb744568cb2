/** The names of the vertebrae, and which of them lies at a height. */
import type { VertebraLabel } from '../../../base/records/measurements.ts';

const numbered = (prefix: string, count: number) => Array.from({ length: count }, (_, i) => `${prefix}${i + 1}`);

export const SPINE_SECTIONS: [header: string, names: string[]][] = [
  ['Шейные', numbered('C', 7)],
  ['Грудные', numbered('Th', 12)],
  ['Поясничные', numbered('L', 5)],
  ['Крестец и копчик', [...numbered('S', 5), 'Co']],
];

/** From the head down. */
export const VERT: readonly string[] = SPINE_SECTIONS.flatMap(([, names]) => names);

/** So many levels towards the feet; nothing beyond the ends of the spine. */
export const levelFrom = (name: string, down: number): string | undefined => VERT[VERT.indexOf(name) + down];

/** The name for a click at a height: one step on from the label that was placed last. */
export function nextLevel(labels: readonly VertebraLabel[], z: number): string | undefined {
  const last = labels.reduce((latest, label) => (label.at > latest.at ? label : latest));
  return levelFrom(last.name, z < last.pos[2] ? 1 : -1);
}

/** Within this share of the way to the next label a slice goes through the vertebra; further on, through the disc. */
const BODY = 0.3;

/** "L3" or "L3–L4"; empty beyond the labels, and where a single one tells no distances. */
export function levelAt(labels: readonly VertebraLabel[], z: number): string {
  if (labels.length < 2) return '';
  const sorted = labels.toSorted((a, b) => b.pos[2] - a.pos[2]);
  for (const [i, { name, pos }] of sorted.entries()) {
    const below = sorted[i + 1];
    const gap = Math.abs(pos[2] - (below ?? sorted[i - 1]!).pos[2]);
    if (Math.abs(z - pos[2]) < BODY * gap) return name;
    // The upper part of the vertebra below is that vertebra, not the disc above it.
    if (below && z < pos[2] && z - below.pos[2] >= BODY * gap) return `${name}–${below.name}`;
    if (below && z < pos[2] && z > below.pos[2]) return below.name;
  }
  return '';
}
