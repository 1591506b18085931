import { randomBytes } from 'node:crypto';
import {
  CHILD_PROTOCOL,
  MESSAGE,
  type Peers,
} from '../../../../shared/contracts/child-protocol.ts';
import { SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { safely } from '../../../../shared/guarded.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import type { SecretScrubber } from '../../log/scrubber/secret-scrubber.ts';
import type { ChildDefinition } from '../child-definition.ts';
import { isForbiddenChildVariable } from '../child-environment.ts';
import type { LaunchRecord, ProcessHandle, ProcessLauncher } from '../process-launcher.ts';

export interface ProgramLaunchOptions<Run> {
  readonly definition: ChildDefinition;
  readonly launcher: ProcessLauncher;
  /** Learns every secret before a process could print it. */
  readonly scrubber: SecretScrubber;
  readonly knownSecrets: () => readonly Uint8Array[];
  /** Wiped once they are sent. */
  readonly peers: Peers;
  /** Listens to the process before it is told anything; owns the hop secret from then on. */
  readonly follow: (handle: ProcessHandle, hopSecret: Uint8Array) => Run;
}

/**
 * Starts a program's process and hands it its secrets, through its port alone. It is refused when
 * the launch itself would carry a secret, and failed when the platform does not start it.
 */
export function launchProgram<Run>({
  definition,
  launcher,
  scrubber,
  knownSecrets,
  peers,
  follow,
}: ProgramLaunchOptions<Run>): Run | 'refused' | 'failed' {
  const { name, launch } = definition;
  const hop = randomBytes(SECRET_BYTES);
  const handed = Object.values(peers).map(peer => peer.hopSecret);
  try {
    // Keys that cannot be made now cannot be made at another attempt either.
    const given = safely(
      () => ({ known: knownSecrets(), ...definition.startPayload({ peers }) }),
      null,
    );
    const { known = [], secrets = {}, settings = {} } = given ?? {};
    handed.push(...Object.values(secrets));
    for (const secret of [...known, hop, ...handed]) scrubber.addSecret(secret);
    if (given === null || launchCarriesSecret(launch, scrubber)) {
      wipe(hop);
      return 'refused';
    }
    const handle = safely(() => launcher.launch({ name, ...launch }), null);
    if (handle === null) {
      wipe(hop);
      return 'failed';
    }
    const run = follow(handle, hop);
    const sent = handle.send({
      type: MESSAGE.start,
      protocol: CHILD_PROTOCOL,
      child: name,
      secrets: { hop, ...secrets },
      settings,
      peers,
    });
    if (!sent) handle.kill(true);
    return run;
  } finally {
    wipe(...handed);
  }
}

/** Everyone on this computer may list a process's arguments, and many its environment. */
export function launchCarriesSecret(
  { entry, args, env, cwd = '' }: Omit<LaunchRecord, 'name'>,
  scrubber: SecretScrubber,
): boolean {
  return (
    [entry, cwd, ...args, ...Object.values(env)].some(text => scrubber.containsSecret(text)) ||
    Object.keys(env).some(isForbiddenChildVariable)
  );
}
