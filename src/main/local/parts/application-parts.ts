/*
 * Puts together the factories of the shipped parts from the services that build them. Each
 * connection part gets a narrowed setup from `connectionSetup`, with its own folder, key and log
 * name, and the finished part is wrapped so that its output lines are scrubbed of mail secrets.
 * The files part also receives the working copies, whose life is tied to it: they are made before
 * it and stopped after it.
 */
import { eventLine, type LoggedEvent } from '../log/event-line.ts';
import { scrubMailSecrets } from '../log/scrubber/mail-secret-shapes.ts';
import type { WorkingCopies, WorkingCopiesOptions } from '../office/working-copies.ts';
import type { Part, PartFactory, PartSetup } from './part.ts';
import type { PartKeyPurpose } from './part-keys.ts';

/** The subsystems that the shipped parts bring into the application. */
export interface PartServices {
  createMailPart(setup: MailPartSetup): Part;
  createFilesPart(setup: FilesPartSetup): Part;
  localWorkingCopies(setup: WorkingCopiesSetup): WorkingCopies;
  readonly sagemoorWindowPart: PartFactory;
}

/**
 * The part gets a finished folder and key instead of the means to ask for others, and logs events
 * instead of lines.
 */
export type ConnectionPartSetup = Pick<
  PartSetup,
  'installationId' | 'keyStore' | 'transportTo' | 'openExternal' | 'power' | 'network'
> & { readonly directory: string; readonly key: Uint8Array; log(event: LoggedEvent): void };

export type MailPartSetup = ConnectionPartSetup &
  Pick<PartSetup, 'idleSeconds'> & { readonly afterSignIn?: PartSetup['mailAfterSignIn'] };

/**
 * Null when the setup names no root for working copies.
 */
export type FilesPartSetup = ConnectionPartSetup & { readonly workingCopies: WorkingCopies | null };

/**
 * Other required options, such as `gate` and `openFile`, have to be added by whoever provides
 * `localWorkingCopies`.
 */
type WorkingCopiesSetup = Pick<WorkingCopiesOptions, 'root' | 'listDirectory' | 'log'>;

/** The shipped parts, in the order in which they are made, started and asked to scrub. */
export function applicationParts(services: PartServices): readonly PartFactory[] {
  // The first two are wrapped to bind the services; the third is already a factory.
  return Object.freeze([
    (setup: PartSetup) => mailConnectionsPart(setup, services),
    (setup: PartSetup) => fileConnectionsPart(setup, services),
    services.sagemoorWindowPart,
  ]);
}

export function mailConnectionsPart(
  setup: PartSetup,
  { createMailPart }: Pick<PartServices, 'createMailPart'>,
): Part {
  const { idleSeconds, mailAfterSignIn: afterSignIn } = setup;
  const given = connectionSetup(setup, 'mail', 'mailConnections');
  const part = createMailPart({ ...given, idleSeconds, afterSignIn });
  // The spread comes first, so this scrubber replaces one that the part may bring itself.
  return Object.freeze({ ...part, scrubOutputLine: scrubMailSecrets });
}

export function fileConnectionsPart(
  setup: PartSetup,
  {
    createFilesPart,
    localWorkingCopies,
  }: Pick<PartServices, 'createFilesPart' | 'localWorkingCopies'>,
): Part {
  const given = connectionSetup(setup, 'cloud-files', 'fileConnections');
  const { workingCopyRoot: root, log } = setup;
  // The list lies in the files part's own folder, apart from the copies. The log passed here is
  // the setup's own, not the one that turns events into lines.
  const workingCopies =
    root === undefined ? null : localWorkingCopies({ root, listDirectory: given.directory, log });
  const part = createFilesPart({ ...given, workingCopies });
  return Object.freeze({
    ...part,
    // The part stops first, while the working copies it was given still run. If its stop fails,
    // the copies are stopped all the same and the error then goes on to the caller.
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

function connectionSetup(
  { installationId, keyStore, transportTo, openExternal, power, network, ...setup }: PartSetup,
  name: string,
  keyPurpose: PartKeyPurpose,
): ConnectionPartSetup {
  // Folder and key are fetched at once, while the part is being made: a key handout that has been
  // closed throws when asked for another key.
  return {
    directory: setup.folderFor(name),
    key: setup.deriveKey(keyPurpose),
    installationId,
    keyStore,
    transportTo,
    openExternal,
    power,
    network,
    // Lines from the two callers carry 'mail' or 'cloud-files', the same name as their folder.
    log: event => setup.log(eventLine(name, event)),
  };
}
