// Which words stand between the same neighbours in the reports: a short vector for each, from their neighbours by singular values.
import { random } from './random.mjs';
import { reports } from './sources.mjs';

/**
 * Rows at most, columns on each side, numbers in a vector, rounds of the iteration.
 */
const [WORDS, NEIGHBOURS, SIZE, ROUNDS] = [16000, 2500, 24, 8];
/** Rarer words tell too little of themselves. */
const RARE = 4;

/**
 * Anything that begins with a digit becomes '9', so "12" and "512" count as one word, while "t2"
 * stays as it is.
 */
const plain = (word) => (/^\d/.test(word) ? '9' : word);

/**
 * The ' . ' between lines keeps the last word of one from neighbouring the first of the next.
 * Commas are no tokens, so the words around one do become neighbours.
 */
function textsOfReports() {
  const text = reports()
    .filter((line) => line[0] !== '#')
    .join(' . ')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/\[[^\]]*\]/g, ' ');
  return (text.match(/[а-яa-z]+\d*|\d+|[.;:]/g) ?? []).map(plain);
}

export function wordVectors() {
  const said = textsOfReports();
  const times = new Map();
  for (const word of said) times.set(word, (times.get(word) ?? 0) + 1);
  // Equal counts go by the alphabet, so the order of rows and columns doesn't hang on where a word
  // first stood.
  const usual = [...times].sort(([a, x], [b, y]) => y - x || (a < b ? -1 : 1)).map(([word]) => word);
  const words = usual.slice(0, WORDS).filter((word) => times.get(word) >= RARE);
  const [rowOf, columnOf] = [words, usual.slice(0, NEIGHBOURS)].map(
    (some) => new Map(some.map((word, i) => [word, i])),
  );

  const cells = new Map();
  const columns = new Float64Array(2 * NEIGHBOURS);
  const rows = new Float64Array(words.length);
  for (const [i, word] of said.entries())
    for (const [side, next] of [said[i - 1], said[i + 1]].entries()) {
      const [row, column] = [rowOf.get(word), columnOf.get(next)];
      if (row === undefined || column === undefined) continue;
      // One number holds the whole place: row 3, right side, column 7 give 3 * 5000 + 2500 + 7 =
      // 17507. The division and remainder by 5000 below undo it.
      const at = row * 2 * NEIGHBOURS + side * NEIGHBOURS + column;
      cells.set(at, (cells.get(at) ?? 0) + 1);
      rows[row]++;
      columns[side * NEIGHBOURS + column]++;
    }
  // How much oftener two words are neighbours than by chance.
  const smoothed = columns.map((count) => count ** 0.75);
  const all = smoothed.reduce((sum, count) => sum + count, 0);
  const known = [...cells].flatMap(([at, count]) => {
    const [row, column] = [Math.floor(at / (2 * NEIGHBOURS)), at % (2 * NEIGHBOURS)];
    // Only pairs that occur oftener than chance would have it are kept. The power 0.75 narrows the
    // gap between common and rare neighbours (10000 and 16 become 1000 and 8), which lowers the
    // value of pairs with a rare one.
    const value = Math.log((count * all) / (rows[row] * smoothed[column]));
    return value > 0 ? [{ row, column, value }] : [];
  });

  const draw = random(7);
  let base = Array.from({ length: SIZE }, () => Float64Array.from(columns, () => draw() - 0.5));
  // Multiplies by the table through its kept cells alone; swapping `from` and `to` multiplies by
  // its transpose.
  const times2 = (vector, length, from, to) => {
    const sum = new Float64Array(length);
    for (const cell of known) sum[cell[to]] += cell.value * vector[cell[from]];
    return sum;
  };
  const sizeOf = (vector) => Math.sqrt(vector.reduce((sum, one) => sum + one * one, 0));
  for (let round = 0; round < ROUNDS; round++) {
    const next = [];
    for (const vector of base) {
      const own = times2(times2(vector, words.length, 'column', 'row'), columns.length, 'row', 'column');
      // Takes out what the vector shares with those already done in this round. Without it all
      // would turn towards the same strongest direction.
      for (const other of next) {
        const share = own.reduce((sum, one, i) => sum + one * other[i], 0);
        for (const i of own.keys()) own[i] -= share * other[i];
      }
      const size = sizeOf(own);
      next.push(own.map((one) => one / size));
    }
    base = next;
  }
  const parts = base.map((vector) => {
    const part = times2(vector, words.length, 'column', 'row');
    // The part's length approximates its singular value, so dividing by the root leaves the root
    // as length: 9 becomes 3.
    const size = Math.sqrt(sizeOf(part));
    return part.map((one) => one / size);
  });
  const bytes = words.flatMap((_, row) => {
    const vector = parts.map((part) => part[row]);
    // A word with no kept cell has only zeros; 1 then avoids a division by zero.
    const size = sizeOf(vector) || 1;
    return vector.map((one) => Math.round((127 * one) / size));
  });
  // The bytes lie word after word in the order of `words`: the vector of word i starts at byte i *
  // SIZE.
  return { size: SIZE, words: words.join(' '), vectors: Buffer.from(Int8Array.from(bytes).buffer).toString('base64') };
}
