// no-i18n-file: words in recorded names
/**
 * Which phase of a dynamic is the mask, as far as its files record it. Neither brightness nor the first place counts:
 * a wrong mask hides enhancement, so in doubt the doctor chooses.
 */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { wholeWord } from '../../../base/wordEdges.ts';
import { compare } from './compare.ts';
import { inputProblem, tokens } from './inputs.ts';
import { referencedMask } from './referencedMask.ts';

const PRE_WORDS = wholeWord('PRE(?:\\s*CONTRAST)?|MASK|NATIVE|НАТИВ(?:НАЯ|НЫЙ)?|ДО КОНТРАСТА');
const POST_WORDS = wholeWord('POST(?:\\s*CONTRAST)?|ПОСЛЕ КОНТРАСТА|ARTERIAL|VENOUS|DELAYED');
/**
 * C must end the word: T1+C counts, +CONTRAST does not. The name arrives in capitals.
 */
const PLUS_C = /\+\s*C(?![\p{L}\p{N}_])/u;
const PRE_TAG = 'PRE_CONTRAST';
const POST_TAGS = new Set([
  ...['POST_CONTRAST', 'IMMEDIATE', 'DYNAMIC', 'STEADY_STATE', 'DELAYED'],
  ...['ARTERIAL', 'CAPILLARY', 'VENOUS', 'PORTAL_VENOUS'],
]);

type Role = 'pre' | 'post' | 'ambiguous' | null;

export interface SubtractionPlan {
  mask: SeriesRecord | null;
  /** The phases to subtract it from. */
  post: SeriesRecord[];
}

const tagOf = ({ contrastPhase }: ImageRecord) => contrastPhase.toUpperCase();

function frameRole(image: ImageRecord): Role {
  const tag = tagOf(image);
  // A tag outside the known ones could mean either side, so it makes the image ambiguous before
  // its name is read.
  if (tag && tag !== PRE_TAG && !POST_TAGS.has(tag)) return 'ambiguous';
  // The first two values of the image type are general ones and are skipped. Underscores and
  // hyphens become spaces so that words in t1_vibe_pre stand apart.
  const name = [image.seriesDesc, ...tokens(image).slice(2)].join(' ').toUpperCase().replace(/[_-]/g, ' ');
  const pre = tag === PRE_TAG || PRE_WORDS.test(name);
  const post = POST_TAGS.has(tag) || POST_WORDS.test(name) || PLUS_C.test(name);
  if (pre) return post ? 'ambiguous' : 'pre';
  return post ? 'post' : null;
}

function phaseRole({ images }: SeriesRecord): Role {
  // The set leaves one entry when all images agree; null counts as an opinion too, so a phase
  // named only in part is ambiguous.
  const [role = null, ...others] = new Set(images.map(frameRole));
  return others.length ? 'ambiguous' : role;
}

/**
 * Phases are compared as separate series, so a slight difference in thickness does not exclude
 * one.
 */
const fits = (mask: SeriesRecord, phase: SeriesRecord) => !compare(mask.images, phase.images, true).problem;

function planByReferences(phases: readonly SeriesRecord[], studySeries: readonly SeriesRecord[]) {
  const mask = referencedMask(phases, studySeries);
  if (!mask?.images.every((image) => ['', PRE_TAG].includes(tagOf(image)))) return undefined;
  const post = phases.filter((phase) => phase !== mask);
  // One phase that does not fit voids the whole plan here, while a mask found by name merely loses
  // that phase.
  return post.every((phase) => fits(mask, phase)) ? { mask, post } : undefined;
}

export function dynamicPlan(
  phases: readonly SeriesRecord[],
  studySeries: readonly SeriesRecord[] = [],
): SubtractionPlan {
  const none = { mask: null, post: [] };
  if (phases.length < 2 || phases.some(inputProblem)) return none;
  const roles = phases.map(phaseRole);
  if (roles.includes('ambiguous')) return none;
  const place = roles.indexOf('pre');
  if (place < 0) return planByReferences(phases, studySeries) ?? none;
  // There must be a single pre phase and no post before it. An unnamed phase before the mask is
  // tolerated, but left out of the result: t1, PRE1, T1+C give PRE1 and T1+C.
  if (roles.lastIndexOf('pre') !== place || roles.slice(0, place).includes('post')) return none;
  const mask = phases[place]!;
  return { mask, post: phases.slice(place + 1).filter((phase) => fits(mask, phase)) };
}
