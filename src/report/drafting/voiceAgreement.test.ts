/*
 * Checks how transcripts of one dictation are compared sentence by sentence, with the local
 * wording kept where they agree.
 */
import { expect, test } from 'vitest';
import { voiceAgreement } from './voiceAgreement.ts';

const LOCAL = 'Отёк. Киста 1.5 см. Грыжи нет.';

// Case, spacing and a closing . or ! make no difference, but ? does. An unequal sentence count or
// a disputed correction leaves nothing agreed.
test.each<[string[], string, string[][] | 'whole']>([
  [['отек.  киста 1.5 см! Грыжи нет'], LOCAL, []],
  [
    ['Отёк. Киста 15 см. Грыжи нет.', 'Отек. киста 15 см. Грыжи нет.'],
    'Отёк. Грыжи нет.',
    [['Киста 1.5 см.', 'Киста 15 см.']],
  ],
  [['Отёк? Киста 1.5 см. Грыжи нет.'], 'Киста 1.5 см. Грыжи нет.', [['Отёк.', 'Отёк?']]],
  [['Отёк. Киста 1.5 см, грыжи нет.'], '', 'whole'],
  [['Отёк. Нет, киста 1.5 см. Грыжи нет.'], '', 'whole'],
])('against %j', (others, text, conflicts) => {
  expect(voiceAgreement(LOCAL, ...others)).toEqual({
    text,
    conflicts: conflicts === 'whole' ? [[LOCAL, ...others]] : conflicts,
  });
});
