/**
 * Finds the programs by their entry files, `<id>.program.ts`. The viewer imports the entries from "programs:entries";
 * the database window imports "programs:ids" and so knows of them without loading any of their code.
 */
import { basename } from 'node:path';

const SUFFIX = '.program.ts';

/** `sources` are paths from `root`. */
export function programsForBuild(root, sources) {
  const files = sources.filter((file) => file.endsWith(SUFFIX)).sort();
  const ids = files.map((file) => basename(file, SUFFIX));
  const twice = ids.find((id, i) => ids.indexOf(id) !== i);
  if (twice) throw new Error(`There are two files named ${twice}${SUFFIX}`);
  const modules = {
    'programs:ids': `export const programIds = ${JSON.stringify(ids)};`,
    'programs:entries': [
      ...files.map((file, i) => `import { program as program${i} } from ${JSON.stringify(`./${file}`)};`),
      `export const programEntries = { ${ids.map((id, i) => `${JSON.stringify(id)}: program${i}`)} };`,
    ].join('\n'),
  };
  return {
    name: 'programs',
    setup(build) {
      build.onResolve({ filter: /^programs:/ }, ({ path }) => ({ path, namespace: 'programs' }));
      build.onLoad({ filter: /./, namespace: 'programs' }, ({ path }) => ({
        contents: modules[path],
        resolveDir: root,
      }));
    },
  };
}
