import { mkdirSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { contract } from '../src/bridge/contract.ts';
import { createProgram } from '../src/main/createProgram.ts';
import { startUp } from '../src/shell/main/lifecycle/startUp.ts';
import { FakePlatform } from './fakePlatform.ts';
import { testFolder } from './programRig.ts';

// A request without a handler answers as if it were refused, so nothing else would notice one.
test('the started program answers every request and notice of the bridge', async () => {
  const platform = new FakePlatform({ root: testFolder() });
  mkdirSync(platform.paths.userData, { recursive: true });
  vi.spyOn(process, 'on').mockReturnThis();
  onTestFinished(() => void vi.restoreAllMocks());
  const program = createProgram(platform);
  await startUp(program);

  const isFree = (name: string) => {
    try {
      program.bridge.handle(name as 'help', () => null);
      return true;
    } catch {
      return false;
    }
  };
  const asked = Object.entries(contract).filter(([, { kind }]) => kind === 'request' || kind === 'notice');
  // This one exists only in a run that tests speech.
  expect(asked.map(([name]) => name).filter(isFree)).toEqual(['report.testKey']);
});
