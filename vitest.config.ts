import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { watForTests } from './scripts/wat.mjs';
import { WAIT_MS } from './test/limits.ts';

/** These work with tools that other systems don't bring along. */
const NEED_LINUX = [
  'src/database/main/files/reachableFiles.test.ts',
  'src/dicom/main/frames/decodeFrame.test.ts',
  'src/dicom/pixels/pixels.test.ts',
  'src/export/main/exports.test.ts',
  'src/platform/browser/dialogs.test.ts',
  'src/platform/browser/systems/linux.test.ts',
  'src/shell/main/intake/intake.test.ts',
  'src/shell/main/lifecycle/migration.test.ts',
  'src/shell/main/output/storedZip.test.ts',
];

/** Small files that take long. Begun last, they would keep all others waiting. */
const LONG = [
  'answerDraft.test.ts',
  'segmentHeart.test.ts',
  'reportReader.test.ts',
  'dictatedReports.test.ts',
  'learned.test.ts',
  'spokenCorrections.test.ts',
  'contradictions.test.ts',
];

class LongOnesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => LONG.some((name) => moduleId.endsWith(name));
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  plugins: [watForTests],
  test: {
    // A receiver that a test switches on listens to this computer alone.
    env: { OSTV_DICOM_HOST: '127.0.0.1' },
    setupFiles: ['test/waitLimits.ts'],
    expect: { poll: { timeout: WAIT_MS } },
    sequence: { sequencer: LongOnesFirst },
    projects: [
      // Some start other programs, which take their time on a busy computer.
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts'],
          exclude: process.platform === 'linux' ? [] : NEED_LINUX,
          environment: 'node',
          testTimeout: WAIT_MS,
        },
      },
      {
        extends: true,
        // Each file starts the built program or a browser of its own.
        test: {
          name: 'program',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          testTimeout: 3 * WAIT_MS,
          hookTimeout: WAIT_MS,
          maxWorkers: Math.max(3, Math.floor(availableParallelism() / 2)),
          // After the unit tests, which use all processors.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
