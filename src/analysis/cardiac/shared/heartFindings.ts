// no-i18n-file: the words of Russian reports
/** What a report has to do with the numbers of a heart. */
import type { ResultFinding } from '../../../base/records/report.ts';

const left = { organ: 'Левый желудочек' };
const right = { organ: 'Правый желудочек' };
const contracts = { denials: ['ократи', 'функци'] };
const isWide = { denials: ['расширен', 'размер'] };

/** What the numbers of a heart may tell, and what the ready text of a report would say to the contrary. */
export const HEART_FINDINGS = {
  leftWeak: { says: 'Выброс левого желудочка снижен', ...left, ...contracts },
  leftUnjudged: { says: 'Неясный выброс левого желудочка', ...left, ...contracts },
  leftLarge: { says: 'Конечно-диастолический объём левого желудочка увеличен', ...left, ...isWide },
  leftHeavy: { says: 'Масса миокарда левого желудочка увеличена', ...left, denials: ['олщин', 'утолщ', 'гипертроф'] },
  rightWeak: { says: 'Выброс правого желудочка снижен', ...right, ...contracts },
  rightUnjudged: { says: 'Неясный выброс правого желудочка', ...right, ...contracts },
  rightLarge: { says: 'Конечно-диастолический объём правого желудочка увеличен', ...right, ...isWide },
  enhancement: { says: 'Отсроченное накопление в миокарде' },
  enhancementUnjudged: { says: 'Отсроченное накопление под вопросом' },
  atriumLarge: { says: 'Объём левого предсердия увеличен', organ: 'Предсердия', ...isWide },
} satisfies Record<string, ResultFinding>;

/** Where a report has the numbers of a heart. */
export const HEART_NUMBERS = { section: 'Количественные показатели', about: 'Объём левого желудочка' };
