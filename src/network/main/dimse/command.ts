/** The command sets of DIMSE messages (PS3.7, section 9.3). They are always in Implicit VR Little Endian. */
import { implicitElement, littleEndian, padded } from './dataSets.ts';
import { parsing } from './errors.ts';

/**
 * These are the request values. A response carries the same value with `RESPONSE` set, so a find,
 * 0x20, is answered by 0x8020.
 */
export const COMMAND = { store: 0x01, get: 0x10, find: 0x20, move: 0x21, echo: 0x30, cancel: 0xfff } as const;
/** Set in the command field of every response. */
export const RESPONSE = 0x8000;

export const STATUS = {
  success: 0x0000,
  processingFailure: 0x0110,
  unrecognizedOperation: 0x0211,
  unknownDestination: 0xa801,
  someFailed: 0xb000,
  pending: 0xff00,
  pendingWithoutSomeKeys: 0xff01,
} as const;

/**
 * Either value means that more responses follow, so `Association.request` goes on receiving; any
 * other status ends the operation.
 */
export const isPending = (status: number | undefined): boolean =>
  status === STATUS.pending || status === STATUS.pendingWithoutSomeKeys;

export const SOP_CLASS = {
  verification: '1.2.840.10008.1.1',
  studyRootFind: '1.2.840.10008.5.1.4.1.2.2.1',
  studyRootMove: '1.2.840.10008.5.1.4.1.2.2.2',
  studyRootGet: '1.2.840.10008.5.1.4.1.2.2.3',
} as const;

/**
 * Only `field` is required, since each kind of message carries its own selection. A new key also
 * needs a row in `ELEMENTS`, or it is neither written nor read.
 */
export interface Command {
  sopClass?: string;
  field: number;
  messageId?: number;
  respondingTo?: number;
  destination?: string;
  priority?: number;
  dataSetType?: number;
  status?: number;
  sopInstance?: string;
  remaining?: number;
  completed?: number;
  failed?: number;
  warnings?: number;
}

/** Any other value announces a data set. */
export const NO_DATA_SET = 0x0101;

/** Element numbers in group 0000, in their order. */
const ELEMENTS: [name: keyof Command, element: number, vr: 'UI' | 'AE' | 'US'][] = [
  ['sopClass', 0x0002, 'UI'],
  ['field', 0x0100, 'US'],
  ['messageId', 0x0110, 'US'],
  ['respondingTo', 0x0120, 'US'],
  ['destination', 0x0600, 'AE'],
  ['priority', 0x0700, 'US'],
  ['dataSetType', 0x0800, 'US'],
  ['status', 0x0900, 'US'],
  ['sopInstance', 0x1000, 'UI'],
  ['remaining', 0x1020, 'US'],
  ['completed', 0x1021, 'US'],
  ['failed', 0x1022, 'US'],
  ['warnings', 0x1023, 'US'],
];

/**
 * Goes through `ELEMENTS`, not the object's own keys, so the elements come out in ascending order
 * however the command was put together.
 */
export function encodeCommand(command: Command): Buffer {
  const body = Buffer.concat(
    ELEMENTS.flatMap(([name, element, vr]) => {
      const value = command[name];
      if (value === undefined) return [];
      // Numbers take two bytes, so each must lie between 0 and 65535.
      const bytes = typeof value === 'number' ? littleEndian(value, 2) : padded(value, vr === 'UI');
      return implicitElement(0, element, bytes);
    }),
  );
  // The group length counts the bytes after its own element: `field` and `dataSetType` alone take
  // 10 bytes each, so it says 20 and the whole set has 32.
  return Buffer.concat([implicitElement(0, 0, littleEndian(body.length, 4)), body]);
}

export function decodeCommand(bytes: Buffer): Command {
  return parsing('command', () => {
    const command: Partial<Record<keyof Command, string | number>> = {};
    for (let at = 0; at < bytes.length; ) {
      // Eight bytes of head come first, with the value's length in the last four: a length of 4 at
      // offset 0 ends at 12.
      const end = at + 8 + bytes.readUInt32LE(at + 4);
      if (end > bytes.length) throw new RangeError();
      const number = bytes.readUInt16LE(at + 2);
      // Elements without a row, the group length among them, are passed over; an empty value
      // leaves its key undefined.
      const [name, , vr] = ELEMENTS.find(([, element]) => element === number) ?? [];
      const value = bytes.subarray(at + 8, end);
      if (name && value.length)
        command[name] = vr === 'US' ? value.readUInt16LE(0) : value.toString('latin1').replaceAll('\0', '').trim();
      at = end;
    }
    // Replies are matched and built from `field`, so a set without it is refused; this also makes
    // the cast below hold.
    if (command.field === undefined) throw new RangeError();
    return command as Command;
  });
}
