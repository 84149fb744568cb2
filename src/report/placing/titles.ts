/** Under which names the examples of reports stand. */
import { isSegmentTitle } from '../language/segments.ts';

/** All segments of the spine are described alike; the level tells which one is meant. */
export const SEGMENT = /* no-i18n */ 'Сегмент';
/** Where the segments of a spine have no sections of their own, this tells of them. */
export const DISCS = /* no-i18n */ 'Межпозвонковые диски';
export const titleKey = (title: string): string => (isSegmentTitle(title) ? SEGMENT : title);

/** Without its numbers and choices. */
export const plainOfTemplate = (text: string): string => text.replace(/⟦[^⟧]*⟧|⟨[^⟩]*⟩/g, ' ');
