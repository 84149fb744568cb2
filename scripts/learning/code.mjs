// The program's own functions, so that it learns what it will see.
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { watForBuild } from '../wat.mjs';

export const REPORT = fileURLToPath(new URL('../../src/report/', import.meta.url));

/** What reads words and remarks without anything that was learned. */
export const READING = `
  export * from './placing/features.ts';
  export * from './placing/shape.ts';
  export { asWritten } from './language/spelling.ts';
  export { REPORTING_VERB, sentencesOf } from './language/forms.ts';
  export { plainOfTemplate, titleKey } from './placing/titles.ts';
  export { isAdjective, isOblique, isPredicate, isPreposition } from './placing/wordForms.ts';
`;

/** As one script. */
export async function bundled(exports) {
  const { outputFiles } = await build({
    stdin: { contents: exports, resolveDir: REPORT },
    bundle: true,
    write: false,
    format: 'esm',
    platform: 'node',
    target: 'es2023',
    packages: 'external',
    plugins: [watForBuild],
    minifySyntax: true,
    minifyWhitespace: true,
  });
  return outputFiles[0].text;
}

export const reportCode = async (exports) =>
  import(`data:text/javascript;base64,${Buffer.from(await bundled(exports)).toString('base64')}`);
