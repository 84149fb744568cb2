/** Remarks by themselves, where no report tells which sections there are. */
import { titles } from './learned.ts';
import { NAME, type ReportReader, reportReader } from './reportReader.ts';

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

/** «КТ живота» */
export const namesOnlyStudy = (remark: string): boolean => reader().suits(remark)[0]?.to === titles.indexOf(NAME);
