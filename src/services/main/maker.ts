/** Everything of the maker's that the main process relies on: where its services lie and which downloads it trusts. */
import { SERVICE_BASES } from '../../base/records/addresses.ts';

/**
 * The SHA-256 digest (64 lowercase hexadecimal digits) of each model file that the maker has published, by file name.
 * Model packs hold code that the program runs, so a file without a line here is never downloaded.
 */
export const PUBLISHED_DIGESTS: Record<string, string> = {};

export interface PublishedFile {
  url: string;
  sha256: string;
}

/** The bases of the services. Variables move them for development and tests. */
export function makerAddresses() {
  const { OSTV_UPDATE_URL, OSTV_SUPPORT_URL, OSTV_USAGE_URL, OSTV_VURARE_URL } = process.env;
  return {
    downloads: OSTV_UPDATE_URL || SERVICE_BASES.update,
    support: OSTV_SUPPORT_URL || SERVICE_BASES.support,
    usage: OSTV_USAGE_URL || SERVICE_BASES.usage,
    relay: `${SERVICE_BASES.relay}ai/`,
    heartModels: OSTV_VURARE_URL || SERVICE_BASES.heartModels,
  };
}

export const asFolder = (base: string): string => (base.endsWith('/') ? base : `${base}/`);

/** One of the bases, or an address below one; never a longer host name that only begins alike. */
export function isMakerAddress(address: string): boolean {
  return Object.values(makerAddresses()).some((base) => address === base || address.startsWith(asFolder(base)));
}

/** A file at `path` below a base, or nothing while the maker has not published it. */
export function publishedFile(base: string, path: string): PublishedFile | undefined {
  const sha256 = PUBLISHED_DIGESTS[path.split('/').at(-1)!];
  return sha256 ? { url: asFolder(base) + path, sha256 } : undefined;
}
