/** Releases as a maker would publish them, signed with a key that is made for the test. */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
export const PUBLIC_PEM = publicKey.export({ type: 'spki', format: 'pem' }).toString();

/** The content of every artifact; large enough to arrive in several pieces. */
export const ARTIFACT = Buffer.alloc(400_000, 'release');

export function manifestOf(version = '2.0.0', fields: object = {}) {
  const digest = (kind: string) => createHash(kind).update(ARTIFACT);
  const measures = { size: ARTIFACT.length, sha256: digest('sha256').digest('hex') };
  const sha512 = digest('sha512').digest('base64');
  return {
    format: 'Quillora update v1',
    version,
    minimumMacOS: '12',
    artifacts: [
      { platform: 'darwin', arch: 'arm64', file: `mac/Quillora-${version}.dmg`, ...measures },
      { platform: 'win32', arch: 'x64', file: 'win/Quillora-Setup.exe', ...measures, sha512 },
    ] as Record<string, unknown>[],
    ...fields,
  };
}

export function signed(manifest: object) {
  const payload = JSON.stringify(manifest);
  return { payload, signature: sign(null, Buffer.from(payload), privateKey).toString('base64') };
}
