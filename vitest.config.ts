import { defineConfig } from 'vitest/config';
import { watForTests } from './scripts/wat.mjs';

export default defineConfig({
  plugins: [watForTests],
  test: {
    projects: [
      // Some start other programs, which take their time on a busy computer.
      {
        extends: true,
        test: { name: 'unit', include: ['src/**/*.test.ts'], environment: 'node', testTimeout: 30_000 },
      },
      {
        extends: true,
        // Each file starts the built program or a browser of its own.
        test: {
          name: 'program',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3,
          // After the unit tests, which use all processors.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
