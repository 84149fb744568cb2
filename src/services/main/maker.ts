/** Everything of the maker's that the main process relies on: where its services lie and which downloads it trusts. */
import { SERVICE_BASES } from '../../base/records/addresses.ts';

/**
 * The SHA-256 digest (64 lowercase hexadecimal digits) of each model file that the maker has published, by file name.
 * Model packs hold code that the program runs, so a file without a line here is never downloaded.
 */
export const PUBLISHED_DIGESTS: Record<string, string> = {};

/** The exact sizes of published files, by file name. A download that grows beyond its size ends at once. */
export const PUBLISHED_SIZES: Record<string, number> = {};

/**
 * The public half of the Ed25519 key with which the maker signs update manifests, as a PEM block. It is the only key
 * that the program trusts; while it is empty, every manifest is refused.
 */
export const UPDATE_KEY = { pem: '' };

/** The speech models, below the download area. */
export const SPEECH_ARCHIVES = {
  first: 'speech/quillora-speech-ru-1.zip',
  second: 'speech/quillora-speech-ru-2.zip',
};

/** Set once the maker runs a relay: every installation then reaches the language model through it. */
const RELAY_IS_ON = false;

/** The provider of the language model, for direct calls with the user's own key. Pages never reach it. */
const MODEL_BASE = 'https://models.example/v1/';

export interface PublishedFile {
  url: string;
  sha256: string;
  bytes?: number;
}

/** The address that a variable gives a service, if it is HTTPS or stays on this computer. */
export function movedAddress(variable: 'OSTV_UPDATE_URL' | 'OSTV_SUPPORT_URL' | 'OSTV_USAGE_URL'): string | undefined {
  const address = process.env[variable] ?? '';
  if (!URL.canParse(address)) return undefined;
  const { protocol, hostname } = new URL(address);
  const isLocal = protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(hostname);
  return protocol === 'https:' || isLocal ? address : undefined;
}

/** An address under the domain that is reserved for examples: nobody answers there. */
export const isPlaceholder = (address: string): boolean => new URL(address).hostname.endsWith('.example');

/** The bases of the services. Variables move them for development and tests. */
export function makerAddresses() {
  const { OSTV_VURARE_URL } = process.env;
  return {
    downloads: movedAddress('OSTV_UPDATE_URL') ?? SERVICE_BASES.update,
    support: movedAddress('OSTV_SUPPORT_URL') ?? SERVICE_BASES.support,
    usage: movedAddress('OSTV_USAGE_URL') ?? SERVICE_BASES.usage,
    relay: `${SERVICE_BASES.relay}ai/`,
    heartModels: OSTV_VURARE_URL || SERVICE_BASES.heartModels,
  };
}

/** Where dictated text may go: `relay` is empty while it is off. Only a development run can be pointed elsewhere. */
export function cloudAddresses(installed: boolean): { relay: string; model: string } {
  const { OSTV_RELAY_URL, OSTV_MODEL_URL } = installed ? ({} as NodeJS.ProcessEnv) : process.env;
  return {
    relay: OSTV_RELAY_URL ? `${asFolder(OSTV_RELAY_URL)}ai/` : RELAY_IS_ON ? makerAddresses().relay : '',
    model: asFolder(OSTV_MODEL_URL || MODEL_BASE),
  };
}

export const asFolder = (base: string): string => (base.endsWith('/') ? base : `${base}/`);

/** One of the bases, or an address below one; never a longer host name that only begins alike. */
export function isMakerAddress(address: string): boolean {
  return Object.values(makerAddresses()).some((base) => address === base || address.startsWith(asFolder(base)));
}

/** A file at `path` below a base, or nothing while the maker has not published it. */
export function publishedFile(base: string, path: string): PublishedFile | undefined {
  const name = path.split('/').at(-1)!;
  const sha256 = PUBLISHED_DIGESTS[name];
  return sha256 ? { url: asFolder(base) + path, sha256, bytes: PUBLISHED_SIZES[name] } : undefined;
}
