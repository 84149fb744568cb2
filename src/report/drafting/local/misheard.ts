/** What recognisers are known to mishear, and what was meant: offered, and never applied without the doctor. */
import { WORD_START } from '../../../base/wordEdges.ts';
import { factText } from '../../language/factText.ts';
import misheard from './misheard.json';

const GARBLED = new RegExp(`${WORD_START}(?:${misheard.garbled.join('|')})`);

export const soundsGarbled = (text: string): boolean => GARBLED.test(factText(text));

const OFFERS = misheard.offers.map(({ in: titles, heard, meant }) => ({
  titles: new RegExp(`^(?:${titles})$`, 'i'),
  heard: new RegExp(WORD_START + heard, 'gi'),
  meant,
}));

export const meantBy = (title: string, line: string): string =>
  OFFERS.reduce((text, { titles, heard, meant }) => (titles.test(title) ? text.replace(heard, meant) : text), line);
