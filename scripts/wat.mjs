/** Lets TypeScript import a program in WebAssembly's text form (`*.wat`) as its bytes. */
import { readFile } from 'node:fs/promises';
import openWabt from 'wabt';

const WAT = /\.wat$/;

async function compile(path) {
  const { parseWat } = await openWabt();
  const program = parseWat(path, await readFile(path), { simd: true });
  try {
    return program.toBinary({}).buffer;
  } finally {
    program.destroy();
  }
}

/** For the build of the pages. */
export const watForBuild = {
  name: 'wat',
  setup(build) {
    build.onLoad({ filter: WAT }, async ({ path }) => ({ contents: await compile(path), loader: 'binary' }));
  },
};

/** For tests of modules that import such a file. */
export const watForTests = {
  name: 'wat',
  async load(path) {
    return WAT.test(path) ? `export default Uint8Array.of(${await compile(path)})` : undefined;
  },
};
