// no-i18n-file: words of Russian reports
import { low } from '../../base/wordEdges.ts';
import { allMatches, wordStart } from './forms.ts';

/** «Не определяется» and «не исключается» are not here: they may be findings. */
const NORM_END = wordStart(
  `(?:${[
    'не (?:изменен|увеличен|расширен|смещен|сужен|утолщен|деформирован|нарушен|компримирован|сдавлен)[аоы]?',
    'без (?:(?:видимых|патологических|очаговых) )?(?:изменений|особенностей|патологии)',
    'в пределах нормы|в норме',
    '(?<!(?:^| )не )(?:цел(?:[аыо]|ая|ый|ое|ые)?|сохранен[аоы]?|сохранн[аоы])',
  ].join('|')})$`,
);

/** Plain anatomy and connecting words; any other word may name a finding. */
const NORM_WORD =
  /^(?:и|в|на|с|(?:прав|лев)(?:а|ая|ый|ой)|об[еа]|размер(?:ов|ы)|форма|высота|контуры|ос[ьи]|лордоз|кифоз|тел[ао]?|диск(?:и|а|ов)?|канала?|мозга?|хвоста?|передняя|задняя|печень|селезенка|поджелудочная|железа|предстательная|желчный|пузырь|протоки?|холедох|надпочечники?|семенные|пузырьки|мочевой|матка|яичники?|лимфоузлы|лимфатические|узлы|срединные|структуры|желудочки|боковые|борозды|гипофиз|мягкие|ткани|паравертебральные|прослежива[ею]тся|(?:обычн|позвон|межпозвонков|корешк|спинно|головно|конус|конск|дуральн|меш|связ|крестообразн|коллатеральн|медиальн|латеральн|мениск|сухожили|мышц|хрящ|сустав|кост|почк)[а-я]*)$/;

/** Whether a sentence says nothing but that something is normal: «Связка не изменена», not «Киста не изменена». */
export function plainNorm(sentence: string): boolean {
  const clauses = low(sentence.trim())
    .replace(/[.!]$/, '')
    .replace(/[clst]h?\d\d?(?:\s*[-–]\s*[clst]h?\d\d?)?/g, ' ')
    .split(',')
    .map((clause) => clause.trim().replace(/\s+/g, ' '));
  return (
    clauses.some((clause) => NORM_END.test(clause)) &&
    clauses.every(
      (clause) =>
        (NORM_END.test(clause) || clause.includes('прослежива')) &&
        allMatches(clause.replace(NORM_END, ''), /[a-zа-я0-9]+/g).every((word) => NORM_WORD.test(word)),
    )
  );
}
