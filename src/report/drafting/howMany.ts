// no-i18n-file: endings of Russian words
/** Whether a text speaks of one finding or of several: «киста» and «кисты», «очаг» and «очаги». */
import { distinct, dWords } from '../language/forms.ts';
import sayings from '../language/sayings.json';

type Count = 'one' | 'many';

/** The beginnings of countable findings, with the endings that tell. */
const KINDS = [
  { stems: sayings.countable.masculine, one: /^(?:|а|я|у|ю|ом|ем|е)$/, many: /^(?:и|ы|ов|ей|ам|ям|ами|ями|ах|ях)$/ },
  // «размеры кисты» is one, «кисты почки» are several.
  { stems: sayings.countable.feminine, one: /^(?:а|у|ой|е|я|ю|ей|ь|ью)$/, many: /^(?:ы|и|ам|ям|ами|ями|ах|ях)$/ },
  { stems: sayings.countable.neuter, one: /^(?:е|ю|ем)$/, many: /^(?:й|ям|ями|ях)$/ },
].map(({ stems, ...endings }) => ({ ...endings, stems: new RegExp(`^(?:${stems})(?=[а-я]{0,3}$)`) }));

const SEVERAL =
  /^(?:множеств|многочисл|нескольк|единичны[ех]|дв[ае]$|двух|тр[иё]|тре[хм]|четыр|об[ае]$|обеих|обоих|мелки[ех]|разн)/;

function countsIn(text: string): Map<string, Count[]> {
  const counts = new Map<string, Count[]>();
  const words = dWords(text);
  for (const word of words)
    for (const { stems, one, many } of KINDS) {
      const stem = stems.exec(word)?.[0];
      if (stem === undefined) continue;
      const ending = word.slice(stem.length);
      const count = one.test(ending) ? 'one' : many.test(ending) ? 'many' : undefined;
      const name = stem.replace(/[её](?=л$)/, '').slice(0, 6);
      if (count) counts.set(name, distinct([...(counts.get(name) ?? []), count]));
    }
  return counts;
}

/** Whether one finding has become several, or several one. */
export function changedCount(heard: string, written: string): boolean {
  if (dWords(heard).some((word) => SEVERAL.test(word))) return false;
  const [before, after] = [countsIn(heard), countsIn(written)];
  return [...before].some(([name, [count, second]]) => {
    const now = after.get(name);
    return !second && now?.length === 1 && now[0] !== count;
  });
}
