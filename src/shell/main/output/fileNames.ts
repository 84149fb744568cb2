import { extname } from 'node:path';

/** No real ending is longer; a dot far from the end belongs to the name. */
const LONGEST_ENDING = 10;

/** Cuts a file name but keeps its ending, without which no program would open the file. */
export function cutFileName(name: string, length: number): string {
  if (name.length <= length) return name;
  const ending = extname(name).length <= LONGEST_ENDING ? extname(name) : '';
  return name.slice(0, length - ending.length).trimEnd() + ending;
}
