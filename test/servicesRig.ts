import { onTestFinished, vi } from 'vitest';
import type { FakePlatformOptions } from './fakePlatform.ts';
import { localServer } from './localServer.ts';
import { openProgramRig } from './programRig.ts';

/** The status that makes the stand-in server drop the connection. */
export const NO_NETWORK = 0;

/** A maker whose every service answers with `reply`, which a test may change. */
export async function localMaker() {
  const reply = { status: 200, body: '{"id":7}', type: 'application/json' };
  const { url, received } = await localServer((_, response) =>
    reply.status === NO_NETWORK
      ? response.destroy()
      : response.writeHead(reply.status, { 'content-type': reply.type }).end(reply.body),
  );
  vi.stubEnv('OSTV_UPDATE_URL', url);
  vi.stubEnv('OSTV_SUPPORT_URL', `${url}report`);
  vi.stubEnv('OSTV_USAGE_URL', `${url}usage`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const posted = (service: 'report' | 'usage') =>
    received.filter(({ path }) => path === `/${service}`).map(({ body }) => JSON.parse(body.toString()));
  return { reply, received, posted };
}

/** The program with its services started. Another rig on the same `root` is its next start. */
export function openServicesRig(options: FakePlatformOptions = {}) {
  const rig = openProgramRig({ installed: false, ...options });
  rig.program.services.start();
  return rig;
}
