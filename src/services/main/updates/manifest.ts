/** The signed manifest that describes a release. Nothing in it is looked at before its signature holds. */
import { createPublicKey, verify } from 'node:crypto';
import * as v from 'valibot';
import { answerText, refusePage, TooLong } from '../../../shell/main/answers.ts';
import { isNormalVersion } from './versions.ts';

/** Below the download area; the one manifest serves macOS and Windows. */
const CHANNEL = 'mac/update-v1.json';
const FORMAT = 'Quillora update v1';
const MAX_SIZE = 1024 ** 3;
const MAX_ENVELOPE = 32_768;
const MAX_PAYLOAD = 16_384;
const LIMIT_MS = 30_000;
const INTEGRITY = 'ERR_UPDATE_INTEGRITY';

/** Every refusal is this one error, whatever its cause. */
export const invalid = (): Error => Object.assign(new Error('Invalid signed update'), { code: INTEGRITY });
export const isIntegrityError = (error: unknown): boolean => (error as { code?: unknown } | null)?.code === INTEGRITY;

export const httpError = (statusCode: number): Error => Object.assign(new Error(`HTTP ${statusCode}`), { statusCode });

/** 64 bytes in Base64: a signature or a SHA-512. */
const BASE64_OF_64 = /^[A-Za-z0-9+/]{86}==$/;
const unchecked = v.optional(v.unknown());

const Envelope = v.object({
  payload: v.pipe(v.string(), v.maxBytes(MAX_PAYLOAD)),
  signature: v.pipe(v.string(), v.regex(BASE64_OF_64)),
});

const artifactFields = {
  arch: v.string(),
  file: v.string(),
  size: v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(MAX_SIZE)),
  sha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/)),
  isAdminRightsRequired: unchecked,
};
const Artifact = v.variant('platform', [
  v.object({ ...artifactFields, platform: v.literal('darwin') }),
  v.object({ ...artifactFields, platform: v.literal('win32'), sha512: v.pipe(v.string(), v.regex(BASE64_OF_64)) }),
]);
export type Artifact = v.InferOutput<typeof Artifact>;

const Manifest = v.object({
  format: v.literal(FORMAT),
  version: v.string(),
  minimumMacOS: v.pipe(v.string(), v.regex(/^\d+(\.\d+){0,2}$/)),
  artifacts: v.pipe(v.array(Artifact), v.minLength(2), v.maxLength(3)),
  public: unchecked,
  codename: unchecked,
  releaseName: unchecked,
  minimumWindows: unchecked,
  stagingPercentage: unchecked,
});
export type Manifest = v.InferOutput<typeof Manifest>;

/** Where a release's file must lie, so that even a signed manifest can't point anywhere else. */
function artifactPath(version: string, platform: string, arch: string): string {
  const paths: Record<string, string> = {
    'darwin arm64': `mac/Quillora-${version}.dmg`,
    'darwin x64': `mac/Quillora-Intel-${version}.dmg`,
    'win32 x64': 'win/Quillora-Setup.exe',
  };
  const path = paths[`${platform} ${arch}`];
  if (!path || !isNormalVersion(version)) throw invalid();
  return path;
}

function checkManifest(content: unknown): Manifest {
  const { success, output: manifest } = v.safeParse(Manifest, content);
  if (!success) throw invalid();
  const { version, artifacts } = manifest;
  const files = new Set(artifacts.map(({ file }) => file));
  const isSound =
    files.size === artifacts.length &&
    artifacts.every(({ file, platform, arch }) => file === artifactPath(version, platform, arch)) &&
    files.has(artifactPath(version, 'darwin', 'arm64')) &&
    files.has(artifactPath(version, 'win32', 'x64'));
  if (!isSound) throw invalid();
  return manifest;
}

function isSigned(payload: string, signature: string, pem: string): boolean {
  // A private key would be read as well, and must never be shipped.
  if (!pem.startsWith('-----BEGIN PUBLIC KEY-----')) return false;
  const key = createPublicKey(pem);
  const bytes = Buffer.from(signature, 'base64');
  if (key.asymmetricKeyType !== 'ed25519' || bytes.toString('base64') !== signature) return false;
  return verify(null, Buffer.from(payload), key, bytes);
}

/** The manifest in an envelope's JSON text. */
export function verifyEnvelope(envelope: string, pem: string): Manifest {
  try {
    const { payload, signature } = v.parse(Envelope, JSON.parse(envelope));
    if (!isSigned(payload, signature, pem)) throw invalid();
    return checkManifest(JSON.parse(payload));
  } catch {
    throw invalid();
  }
}

/** A request below the download area. A redirect could lead out of it, and fails. */
export async function fetchFresh(address: string, limitMs: number): Promise<Response> {
  const headers = { 'Cache-Control': 'no-cache' };
  return refusePage(await fetch(address, { headers, redirect: 'error', signal: AbortSignal.timeout(limitMs) }));
}

export async function readManifest(downloads: string, pem: string): Promise<Manifest> {
  const reply = await fetchFresh(`${downloads}${CHANNEL}?t=${Date.now()}`, LIMIT_MS);
  if (!reply.ok) throw httpError(reply.status);
  if (!reply.body) throw invalid();
  const envelope = await answerText(reply, MAX_ENVELOPE).catch((error) => {
    throw error instanceof TooLong ? invalid() : error;
  });
  return verifyEnvelope(envelope, pem);
}
