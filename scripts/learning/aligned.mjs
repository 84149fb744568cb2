// Which words two texts have in common.
/** For each word of one text where the other has it, or -1: their longest common subsequence. */
export function aligned(one, other) {
  const width = other.length + 1;
  const common = new Uint16Array((one.length + 1) * width);
  for (let i = one.length - 1; i >= 0; i--)
    for (let j = other.length - 1; j >= 0; j--) {
      const [here, below] = [i * width + j, (i + 1) * width + j];
      common[here] = one[i] === other[j] ? common[below + 1] + 1 : Math.max(common[below], common[here + 1]);
    }
  let j = 0;
  return one.map((word, i) => {
    const start = i * width;
    while (j < other.length && common[start + j] === common[start + j + 1]) j++;
    return word === other[j] && common[start + j] > common[start + width + j] ? j++ : -1;
  });
}
