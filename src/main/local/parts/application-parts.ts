import type { Log } from '../../../shared/guarded.ts';
import { eventLine, type LoggedEvent } from '../log/event-line.ts';
import { scrubMailSecrets } from '../log/scrubber/mail-secret-shapes.ts';
import type { WorkingCopies } from '../office/working-copies-port.ts';
import type { Part, PartFactory, PartSetup } from './part.ts';

/** The subsystems that the shipped parts bring into the application. */
export interface PartServices {
  createMailPart(setup: MailPartSetup): Part;
  createFilesPart(setup: FilesPartSetup): Part;
  localWorkingCopies(setup: WorkingCopiesSetup): WorkingCopies;
  readonly sagemoorWindowPart: PartFactory;
}

type Connections = Pick<
  PartSetup,
  'installationId' | 'keyStore' | 'openExternal' | 'power' | 'network'
> & { readonly directory: string; log(event: LoggedEvent): void };

export type MailPartSetup = Connections &
  Pick<PartSetup, 'idleSeconds' | 'windowShown'> & {
    readonly mailKey: Uint8Array;
    readonly afterSignIn?: PartSetup['mailAfterSignIn'];
  };

export type FilesPartSetup = Connections & {
  readonly filesKey: Uint8Array;
  readonly workingCopies: WorkingCopies | null;
};

export interface WorkingCopiesSetup {
  readonly root: string;
  /** Where the list of the copies still open is kept for the next start. */
  readonly listDirectory: string;
  readonly log: Log;
}

/** The shipped parts, in the order in which they are made, started and asked to scrub. */
export function applicationParts(services: PartServices): readonly PartFactory[] {
  return Object.freeze([
    (setup: PartSetup) => mailConnectionsPart(setup, services),
    (setup: PartSetup) => fileConnectionsPart(setup, services),
    services.sagemoorWindowPart,
  ]);
}

const MAIL = 'mail';
const CLOUD_FILES = 'cloud-files';

export function mailConnectionsPart(
  setup: PartSetup,
  { createMailPart }: Pick<PartServices, 'createMailPart'>,
): Part {
  const { idleSeconds, windowShown, mailAfterSignIn } = setup;
  const part = createMailPart({
    ...connections(setup, MAIL, mailLogLine),
    mailKey: setup.deriveKey('mailConnections'),
    idleSeconds,
    windowShown,
    afterSignIn: mailAfterSignIn,
  });
  return Object.freeze({ ...part, scrubOutputLine: scrubMailSecrets });
}

export function fileConnectionsPart(
  setup: PartSetup,
  {
    createFilesPart,
    localWorkingCopies,
  }: Pick<PartServices, 'createFilesPart' | 'localWorkingCopies'>,
): Part {
  const given = connections(setup, CLOUD_FILES, filesLogLine);
  const { workingCopyRoot: root, log } = setup;
  const workingCopies =
    root === undefined ? null : localWorkingCopies({ root, listDirectory: given.directory, log });
  const part = createFilesPart({
    ...given,
    filesKey: setup.deriveKey('fileConnections'),
    workingCopies,
  });
  return Object.freeze({
    ...part,
    async stop() {
      try {
        await part.stop?.();
      } finally {
        // Writes the list of the open copies, without which the next start would forget them.
        await workingCopies?.stop();
      }
    },
    scrubOutputLine: scrubMailSecrets,
  });
}

export const mailLogLine = (event: LoggedEvent) => eventLine(MAIL, event);
const filesLogLine = (event: LoggedEvent) => eventLine(CLOUD_FILES, event);

function connections(
  setup: PartSetup,
  name: string,
  line: (event: LoggedEvent) => string,
): Connections {
  const { installationId, keyStore, openExternal, power, network, log } = setup;
  return {
    directory: setup.folderFor(name),
    installationId,
    keyStore,
    openExternal,
    power,
    network,
    log: event => log(line(event)),
  };
}
