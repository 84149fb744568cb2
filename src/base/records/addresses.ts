/**
 * The maker's addresses, all under domains reserved for examples until the maker's own are set here. The
 * network filter, the menu, the help pages and the start window take them from this one place.
 */
const SITE = 'https://quillora.example/';
const SERVICES = 'https://services.quillora.example/';

export const SUPPORT_MAIL = 'support@quillora.example';

export const ADDRESSES = {
  site: SITE,
  join: `${SITE}#join`,
  help: `${SITE}help/`,
  terms: `${SITE}terms/`,
  privacy: `${SITE}privacy/`,
  download: `${SITE}download/`,
  mail: `mailto:${SUPPORT_MAIL}`,
  /** The support bot; a start parameter may follow it. */
  messenger: 'https://messenger.example/quillora_support_bot',
} as const;

export const MESSENGER_NAME = 'Messenger';

/** The maker's services. The network filter lets each of them through, with what lies below it. */
export const SERVICE_BASES = {
  /** Updates, the remote control file, the demo study, speech models and vessel models. */
  update: `${SERVICES}update/`,
  support: `${SERVICES}api/quillora/report`,
  usage: `${SERVICES}api/quillora/usage`,
  /** Model requests go to "ai/" below the relay. */
  relay: `${SERVICES}api/quillora/`,
  heartModels: `${SERVICES}models/heart/`,
} as const;

/**
 * The support bot's address with a start parameter that tells the system, the processor and the program's
 * version, and nothing else; the messenger takes at most 64 characters.
 */
export function messengerAddress(system: string, architecture: string, version: string): string {
  const bare = ADDRESSES.messenger;
  if (!['win32', 'darwin', 'linux'].includes(system) || !/^[a-z0-9]+$/.test(architecture)) return bare;
  const prefix = `su1_${system}_${architecture}_`;
  const tag = version
    .replace(/\+.*$/s, '')
    .replaceAll('.', '_')
    .replace(/[^\w-]/g, '')
    .slice(0, Math.max(0, 64 - prefix.length));
  return tag ? `${bare}?start=${prefix}${tag}` : bare;
}
