import { createFilesPart } from '../cloud-files/files-part.ts';
import { createMailPart } from '../mail/mail-part.ts';
import { createWorkingCopies } from '../office/working-copies.ts';
import { fileConnectionsPart, mailConnectionsPart } from '../parts/application-parts.ts';
import type { PartFactory } from '../parts/part.ts';
import { createInternetMark, nodeInternetMarkDeps } from '../shell-profile/internet-mark.ts';
import type { ShellGround } from './shell-ground.ts';

/** What lives beside the open workspace, in the order in which it is made. */
export function composeParts(ground: ShellGround): readonly PartFactory[] {
  const { desktop, gate, mailSettings, filesSettings } = ground;
  const { outside, programs } = desktop;
  const { platform } = desktop.application;
  const services: Parameters<typeof mailConnectionsPart>[1] &
    Parameters<typeof fileConnectionsPart>[1] = {
    createMailPart: setup => createMailPart({ ...setup, settings: mailSettings }),
    createFilesPart: setup => createFilesPart({ ...setup, settings: filesSettings }),
    localWorkingCopies: setup =>
      createWorkingCopies({
        ...setup,
        gate,
        openFile: outside.openFile,
        markFromInternet: createInternetMark(nodeInternetMarkDeps(programs, platform)),
        platform,
      }),
  };
  return [
    setup => mailConnectionsPart(setup, services),
    setup => fileConnectionsPart(setup, services),
  ];
}
