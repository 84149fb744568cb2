/*
 * Checks when a dictation moves the report to another template and when the current one stays.
 * With a known current region, only an opening that names another study may move it; without one,
 * the findings may decide too. The last two tests run over shared data, so a dictation or region
 * added there is covered without a new case.
 */
import { expect, test } from 'vitest';
import { ALL_DICTATIONS } from '../../../../test/dictations.ts';
import { ABDOMEN, LUMBAR, TEMPLATES } from '../../../../test/drafting.ts';
import { PickTemplate } from './pickTemplate.ts';
import { REGIONS } from './regionTable.ts';

const BRAIN = 'головной-мозг-норма';
const KNEE = 'суставы-коленный-сустав-артроз';
const ANY = 'любая-область-без-готового-текста';
const WOMEN = 'малый-таз-женский-норма';
const MEN = 'малый-таз-мужской-норма';
const PROSTATE = 'малый-таз-предстательная-железа-мультипараметрия';
const MYELOGRAPHY = 'позвоночник-пояснично-крестцовый-отдел-мр-миелография';
/**
 * The user flag makes PickTemplate return null before it compares any region.
 */
const OWN = { id: 'own', group: 'Свои шаблоны', name: 'Мой', user: true as const, sections: [] };

// «МРТ. Гипофиз не увеличен» names no study, because the opening sentence is «МРТ» alone and the
// pattern wants a word after it. The knee variant stays because its id begins with the id of the
// region's row.
test.each<[said: string, current: string, picked: string | undefined]>([
  ['МРТ левого лучезапястного сустава', BRAIN, 'суставы-лучезапястный-сустав-артроз'],
  ['Так, МРТ каленного сустава', '', KNEE],
  ['МРТ гипофиза с контрастированием. Аденома 5 мм', BRAIN, 'гипофиз-норма'],
  ['магнитно-резонансная томография органов малого таза матка не увеличена', ABDOMEN, WOMEN],
  ['МРТ пояснично-крестцового отдела, миелография', LUMBAR, MYELOGRAPHY],
  ['МРТ поясничного отдела, грыжа L4-L5', BRAIN, LUMBAR],
  ['МРТ предстательной железы', MEN, undefined],
  ['Мультипараметрическая МРТ предстательной железы', MEN, PROSTATE],
  ['МРТ предстательной железы мультипараметрическая', MEN, PROSTATE],
  // What is found beside the region does not change it.
  ['Протрузия L4-L5 4 мм. Крестцово-подвздошные суставы без отёка.', LUMBAR, undefined],
  ['Гипофиз не увеличен', BRAIN, undefined],
  ['МРТ головного мозга и гипофиза', 'гипофиз-норма', undefined],
  ['МРТ. Гипофиз не увеличен', BRAIN, undefined],
  ['Миома матки 3 см', ABDOMEN, undefined],
  ['МРТ-картина миомы матки', ABDOMEN, undefined],
  ['МР-признаки грыжи L5-S1', 'суставы-кпс-норма', undefined],
  ['Предстательная железа увеличена, PI-RADS 2', MEN, undefined],
  ['Смотрим печень, киста', 'малый-таз-женский-норма', undefined],
  // A study of an unknown region has nothing to outweigh.
  ['Протрузия эль четыре пять, L5-S1 грыжа', ANY, LUMBAR],
  ['печень увеличена, селезенка не увеличена', ANY, ABDOMEN],
  ['предстательная железа увеличена', ANY, MEN],
  ['печень без особенностей', ANY, undefined],
  ['МРТ коленного сустава', `${KNEE}-гонартроз`, undefined],
  ['МРТ головного мозга', 'головной-мозг-микроангиопатия', undefined],
  ['МРТ коленного сустава', 'own', undefined],
])('«%s» in %s', (said, current, picked) => {
  // A null result becomes undefined here, so undefined in a row means that the current template
  // stays.
  expect(PickTemplate(said, [...TEMPLATES, OWN], current)?.id).toBe(picked);
});

test('the pelvis is that of the patient', () => {
  // Rows of the other sex are dropped before the words are compared, so one sentence leads to two
  // templates.
  const pick = (sex: string) => PickTemplate('МРТ органов малого таза', TEMPLATES, BRAIN, sex)?.id;
  expect([pick('Женский'), pick('Мужской')]).toEqual([WOMEN, MEN]);
});

test('a study that no template describes is told by nothing but the name of another one', () => {
  const pick = (said: string) => PickTemplate(said, TEMPLATES, ANY, '', true)?.id;
  // Similar findings do pick the lumbar template from ANY in the table above; isBeyond shuts them
  // out.
  expect(pick('Протрузия L4-L5, L5-S1 грыжа')).toBeUndefined();
  // Two regions are named, and isBeyond demands exactly one.
  expect(pick('МРТ поясничного отдела и крестцово-подвздошных суставов')).toBeUndefined();
  expect(pick('МРТ коленного сустава')).toBe(KNEE);
});

test('no dictation leaves its own template', () => {
  // A switch is a truthy result, so a failure lists just the dictations that would be moved.
  const left = ALL_DICTATIONS.filter(([template, said]) => PickTemplate(said, TEMPLATES, template));
  expect(left).toEqual([]);
});

test('every region leads to a shipped template', () => {
  // PickTemplate looks the template up by the row's id; a row without one would give null, as if
  // no region had been recognized.
  expect(REGIONS.map(({ id }) => id).filter((id) => !TEMPLATES.some((template) => template.id === id))).toEqual([]);
});
