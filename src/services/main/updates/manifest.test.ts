/*
 * Checks which signed manifests verifyEnvelope takes and which it refuses, along with the version
 * rules that offers rely on. Most cases start from a sound manifest, change one thing and sign the
 * result again, so that a refusal comes from the content and not from the signature. The signature
 * has a test of its own, which leaves the manifest alone and changes the text, the encoding or the
 * key.
 */
import { generateKeyPairSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { manifestOf, PUBLIC_PEM, signed } from '../../../../test/releases.ts';
import { verifyEnvelope } from './manifest.ts';
import { newer, publicName } from './versions.ts';

const verified = (envelope: object, pem = PUBLIC_PEM) => verifyEnvelope(JSON.stringify(envelope), pem);
/**
 * The same code and message for each cause: verifyEnvelope turns whatever fails inside it into
 * this one error.
 */
const REFUSED = expect.objectContaining({ code: 'ERR_UPDATE_INTEGRITY', message: 'Invalid signed update' });

const [mac, windows] = manifestOf().artifacts as [object, object];
const intel = { ...mac, arch: 'x64', file: 'mac/Quillora-Intel-2.0.0.dmg' };
const holding = (...artifacts: unknown[]) => manifestOf('2.0.0', { artifacts });

test('a signed manifest is taken with two artifacts or three, up to 1 GiB each', () => {
  expect(verified(signed(manifestOf())).version).toBe('2.0.0');
  expect(verified(signed(holding({ ...mac, size: 1024 ** 3 }, windows, intel))).artifacts).toHaveLength(3);
});

// The payload limit counts bytes, not characters: 8200 Cyrillic letters of two bytes each make
// 16,400, above 16,384.
test.each([
  ['a version with a "v"', manifestOf('v2.0.0')],
  ['another format', manifestOf('2.0.0', { format: 'Quillora update v2' })],
  ['no image for Apple silicon', holding(intel, windows)],
  ['no installer', holding(mac, intel)],
  ['one artifact twice', holding(mac, windows, mac)],
  ['a path of its own', holding(mac, windows, { ...intel, file: '../other.dmg' })],
  ['an empty file', holding({ ...mac, size: 0 }, windows)],
  ['a file above 1 GiB', holding({ ...mac, size: 1024 ** 3 + 1 }, windows)],
  ['a digest in capitals', holding({ ...mac, sha256: 'A'.repeat(64) }, windows)],
  ['an installer without SHA-512', holding(mac, { ...windows, sha512: undefined })],
  ['an overlong payload', manifestOf('2.0.0', { notes: 'я'.repeat(8200) })],
])('a manifest with %s is refused although it is signed', (_, manifest) => {
  expect(() => verified(signed(manifest))).toThrow(REFUSED);
});

test('only the exact bytes, signed with the one key, are trusted', () => {
  const { payload, signature } = signed(manifestOf());
  // The last character before the padding has four spare bits, which decoding ignores.
  const sloppy = `${signature.slice(0, 85)}${String.fromCharCode(signature.charCodeAt(85) + 1)}==`;
  const stranger = generateKeyPairSync('ed25519').publicKey.export({ type: 'spki', format: 'pem' }).toString();
  // With the blank the payload would still parse to the same manifest, but the signature covers
  // the text itself.
  expect(() => verified({ payload: `${payload} `, signature })).toThrow(REFUSED);
  // A final Q becomes R, for example. Both decode to the same 64 bytes, so isSigned encodes them
  // again and compares the text.
  expect(() => verified({ payload, signature: sloppy })).toThrow(REFUSED);
  for (const pem of [stranger, '']) expect(() => verified({ payload, signature }, pem)).toThrow(REFUSED);
});

// A missing part counts as zero, so 1.11 equals 1.11.0, and a release is newer than its own beta.
// A text that is no version is not newer than anything, which keeps it from becoming an offer.
test.each([
  ['1.11', '1.10.9', true],
  ['1.11', '1.11.0', false],
  ['2.0.0', '2.0.0-beta.1', true],
  ['latest', '1.0.0', false],
  ['2.0.0', '', false],
])('%s is newer than %s: %s', (candidate, installed, result) => {
  expect(newer(candidate, installed)).toBe(result);
});

test('a public name takes plain numbers and code names only', () => {
  // A code name with markup is dropped while the number stays; without a number there is no name
  // at all.
  const names = [publicName('1.2', 'Aurora'), publicName('1.2', '<b>'), publicName(undefined, 'Aurora')];
  expect(names).toEqual(['Version 1.2 «Aurora»', 'Version 1.2', '']);
});
