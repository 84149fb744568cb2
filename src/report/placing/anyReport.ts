/** Remarks by themselves, where no report tells which sections there are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { titles } from './learned.ts';
import { type ReportReader, reportReader } from './reportReader.ts';
import { NAME } from './reportSubjects.ts';

let made: ReportReader | undefined;

function reader(): ReportReader {
  made ??= reportReader(titles.map((t) => ({ t })));
  return made;
}

/** What joins two breaths; undefined when the second begins a remark of its own. */
export function jointOf(remark: string, next: string): ' ' | ', ' | undefined {
  const said = remark.trim();
  const [first, second] = reader().read([said, next].map((text) => ({ text, whole: true })));
  if (second || !first) return undefined;
  return first.text[said.length] === ',' ? ', ' : ' ';
}

/** So probable it has to be. */
const PROBABLE = 0.6;

/** A remark that suits one title so well names its organ. */
const SURE = 0.25;

/** «КТ живота», but not «так, секунду» */
export const namesOnlyStudy = memoizeByText((remark): boolean => {
  const [best] = reader().suits(remark);
  return best?.to === titles.indexOf(NAME) && best.share > PROBABLE;
});

/** «Стенка утолщена» may be said of many organs, «лордоз сглажен» of one. */
export const tellsOfOne = memoizeByText((remark): boolean => reader().suits(remark)[0]!.share > SURE);
