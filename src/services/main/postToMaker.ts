import { version } from '../../../package.json';
import { refusePage } from '../../shell/main/answers.ts';
import { systemName } from '../../shell/main/systemName.ts';

const LIMIT_MS = 60_000;
/** The web server before the service may say this by itself. */
export const TOO_MANY = 429;

/** All that a report says of the computer. */
export async function appFacts(system: string) {
  return { version, os: await systemName(system), arch: process.arch };
}

export async function postToMaker(address: string, body: object): Promise<Response> {
  const reply = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Quillora-App': version },
    body: JSON.stringify(body),
    // A report goes to the address in the maker's table and nowhere else.
    redirect: 'error',
    signal: AbortSignal.timeout(LIMIT_MS),
  });
  return reply.status === TOO_MANY ? reply : refusePage(reply);
}
