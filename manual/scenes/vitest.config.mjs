import { defineConfig } from 'vitest/config';
import { watForTests } from '../../scripts/wat.mjs';
import { WAIT_MS } from '../../test/limits.ts';

/** Scenes start the program as tests do, so the tests' runner runs them. */
export default defineConfig({
  plugins: [watForTests],
  test: {
    include: ['manual/scenes/*.scene.ts'],
    env: { OSTV_DICOM_HOST: '127.0.0.1' },
    setupFiles: ['test/waitLimits.ts'],
    expect: { poll: { timeout: WAIT_MS } },
    testTimeout: 3 * WAIT_MS,
    hookTimeout: WAIT_MS,
    maxWorkers: 1,
  },
});
