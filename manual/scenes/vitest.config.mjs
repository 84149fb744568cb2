import { defineConfig } from 'vitest/config';
import { watForTests } from '../../scripts/wat.mjs';

/** Scenes start the program as tests do, so the tests' runner runs them. */
export default defineConfig({
  plugins: [watForTests],
  test: {
    include: ['manual/scenes/*.scene.ts'],
    env: { OSTV_DICOM_HOST: '127.0.0.1' },
    setupFiles: ['test/waitLimits.ts'],
    expect: { poll: { timeout: 20_000 } },
    testTimeout: 300_000,
    hookTimeout: 120_000,
    maxWorkers: 1,
  },
});
