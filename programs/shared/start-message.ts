import { CHILD_PROTOCOL, MESSAGE, type Peer } from '../../src/shared/contracts/child-protocol.ts';
import { SECRET_BYTES } from '../../src/shared/contracts/local-constants.ts';
import { bytesOf, type Guard, isRecord, isString, whole } from '../../src/shared/strict-read.ts';

/** What a program expects to be started with, by name. */
export interface StartForm<Secret extends string, Setting extends string, Peer extends string> {
  readonly name: string;
  readonly secrets: readonly Secret[];
  readonly settings: readonly Setting[];
  readonly peers: readonly Peer[];
}

/** A peer that this program calls: it listens on a loopback port. */
export type CalledPeer = Peer & { readonly port: number };

export interface ProgramStart<
  Secret extends string = never,
  Setting extends string = never,
  Peer extends string = never,
> {
  /** What every caller of this program must show. */
  readonly hop: Uint8Array;
  readonly secrets: Readonly<Record<Secret, Uint8Array>>;
  readonly settings: Readonly<Record<Setting, string>>;
  readonly peers: Readonly<Record<Peer, CalledPeer>>;
}

/** Reads the start message; null when anything the program needs is missing or of a wrong form. */
export function readStartMessage<
  Secret extends string,
  Setting extends string,
  Peer extends string,
>(
  message: unknown,
  form: StartForm<Secret, Setting, Peer>,
): ProgramStart<Secret, Setting, Peer> | null {
  if (!isRecord(message) || message.type !== MESSAGE.start) return null;
  if (message.protocol !== CHILD_PROTOCOL || message.child !== form.name) return null;
  const hop = isRecord(message.secrets) ? message.secrets.hop : undefined;
  const secrets = pick(message.secrets, form.secrets, isSecret);
  const settings = pick(message.settings, form.settings, isString);
  const peers = pick(message.peers, form.peers, isCalledPeer);
  if (!isSecret(hop) || !secrets || !settings || !peers) return null;
  return Object.freeze({ hop, secrets, settings, peers });
}

function pick<Name extends string, T>(
  from: unknown,
  names: readonly Name[],
  guard: Guard<T>,
): Readonly<Record<Name, T>> | null {
  if (!isRecord(from)) return null;
  const picked: Partial<Record<Name, T>> = {};
  for (const name of names) {
    const value = from[name];
    if (!guard(value)) return null;
    picked[name] = value;
  }
  return Object.freeze(picked) as Readonly<Record<Name, T>>;
}

const isPort = whole(1, 65_535);
const isSecret = bytesOf(SECRET_BYTES);
const isCalledPeer: Guard<CalledPeer> = (value): value is CalledPeer =>
  isRecord(value) && isPort(value.port) && isSecret(value.hopSecret);
