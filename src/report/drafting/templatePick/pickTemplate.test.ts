import { expect, test } from 'vitest';
import { ABDOMEN, LUMBAR, TEMPLATES } from '../../../../test/drafting.ts';
import { PickTemplate } from './pickTemplate.ts';
import { MYELOGRAPHY, REGIONS } from './regionTable.ts';

const BRAIN = 'головной-мозг-норма';
const KNEE = 'суставы-коленный-сустав-артроз';
const OWN = { id: 'own', group: 'Свои шаблоны', name: 'Мой', user: true as const, sections: [] };

test.each<[said: string, current: string, picked: string | undefined]>([
  ['МРТ левого лучезапястного сустава', BRAIN, 'суставы-лучезапястный-сустав-артроз'],
  ['Так, МРТ каленного сустава', '', KNEE],
  ['МРТ пояснично-крестцового отдела, миелография', LUMBAR, MYELOGRAPHY],
  ['МРТ поясничного отдела, грыжа L4-L5', BRAIN, LUMBAR],
  ['Протрузия эль четыре пять, L5-S1 грыжа', BRAIN, LUMBAR],
  ['печень увеличена, селезенка не увеличена', BRAIN, ABDOMEN],
  ['печень без особенностей', BRAIN, undefined],
  ['киста печени, гиперинтенсивная на Т2, гипоинтенсивная на Т1', ABDOMEN, undefined],
  ['МРТ коленного сустава', `${KNEE}-гонартроз`, undefined],
  ['МРТ головного мозга', 'головной-мозг-микроангиопатия', undefined],
  ['Левый желудочек расширен. Печень увеличена, селезенка не увеличена', 'сердце-норма', undefined],
  ['МРТ коленного сустава', 'own', undefined],
])('«%s» in %s', (said, current, picked) => {
  expect(PickTemplate(said, [...TEMPLATES, OWN], current)?.id).toBe(picked);
});

test('every region leads to a shipped template', () => {
  expect(REGIONS.map(({ id }) => id).filter((id) => !TEMPLATES.some((template) => template.id === id))).toEqual([]);
});
