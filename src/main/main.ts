import { openPlatform } from '../platform/browser/openPlatform.ts';

// The rest of the program loads while the desktop opens.
const platform = openPlatform();
const [{ createProgram }, { startUp }] = await Promise.all([
  import('./createProgram.ts'),
  import('../shell/main/lifecycle/startUp.ts'),
]);
await startUp(createProgram(platform));
