// Bundles a window's page: one file with all that it needs to start, and others for what it loads when first used.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { build } from 'esbuild';

/**
 * The bundler makes a file of its own for each set of entry points that share a module, which would cut a page's start
 * into a hundred requests. When everything that is loaded later imports the page, the page's modules are one such set.
 */
const lateModulesImportThePage = (page) => ({
  name: 'late modules',
  setup(bundler) {
    bundler.onResolve({ filter: /^\./ }, ({ kind, path, resolveDir }) =>
      kind === 'dynamic-import' ? { path: resolve(resolveDir, path), namespace: 'late' } : undefined,
    );
    bundler.onLoad({ filter: /./, namespace: 'late' }, ({ path }) => ({
      contents: `import ${JSON.stringify(page)}; export * from ${JSON.stringify(path)};`,
      resolveDir: dirname(path),
    }));
  },
});

/** In bytes. As part of a script the browser would go through such data several times over, as code. */
const LARGE_DATA = 300_000;

const largeDataIsFetched = {
  name: 'large data',
  setup(bundler) {
    bundler.onLoad({ filter: /\.json$/ }, ({ path, with: { type } }) => {
      const contents = readFileSync(path);
      if (type === 'file') return { contents, loader: 'file' };
      if (contents.length < LARGE_DATA) return undefined;
      return {
        contents: `import file from ${JSON.stringify(path)} with { type: 'file' };
          const bytes = await (await fetch(new URL(file, import.meta.url))).arrayBuffer();
          export default JSON.parse(new TextDecoder().decode(bytes));`,
        resolveDir: dirname(path),
      };
    });
  },
};

/** All styles are in the page's own sheet, so those of its chunks are never asked for. */
const isChunkStyle = (path) => /chunks[\\/][^\\/]+\.css(\.map)?$/.test(path);

export async function bundlePage(page, options) {
  const { outputFiles } = await build({
    ...options,
    plugins: [lateModulesImportThePage(resolve(options.absWorkingDir, page)), largeDataIsFetched, ...options.plugins],
    entryPoints: [page],
    format: 'esm',
    splitting: true,
    chunkNames: 'chunks/[name]-[hash]',
    write: false,
  });
  for (const { path, contents } of outputFiles.filter((file) => !isChunkStyle(file.path))) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, contents);
  }
}
