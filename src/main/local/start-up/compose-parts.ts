/*
 * Supplies the makers of the application's parts, each bound to what it needs from the program's
 * ground. The setup arrives later, when a part is made, and is joined with the bound values then.
 */
import { createInternetMark, nodeInternetMarkDeps } from '../../utils/internet-mark.ts';
import { createFilesPart } from '../cloud-files/files-part.ts';
import { sagemoorWindowPart } from '../hosted-window/sagemoor-window-part.ts';
import { createMailPart } from '../mail/mail-part.ts';
import { createWorkingCopies } from '../office/working-copies.ts';
import { applicationParts } from '../parts/application-parts.ts';
import type { PartFactory } from '../parts/part.ts';
import type { ProgramGround } from './program-ground.ts';

/** What lives beside the open workspace, in the order in which it is made. */
export function composeParts(ground: ProgramGround): readonly PartFactory[] {
  const { desktop, gate, mailSettings, filesSettings } = ground;
  const { outside, programs } = desktop;
  const { platform } = desktop.application;
  return applicationParts({
    // The settings come after the spread, so the ground's settings win over a field of that name
    // in the setup.
    createMailPart: setup => createMailPart({ ...setup, settings: mailSettings }),
    createFilesPart: setup => createFilesPart({ ...setup, settings: filesSettings }),
    // Working copies get the gate, the way to open a file and the internet mark, all for the same
    // platform.
    localWorkingCopies: setup =>
      createWorkingCopies({
        ...setup,
        gate,
        openFile: outside.openFile,
        markFromInternet: createInternetMark(nodeInternetMarkDeps(programs, platform)),
        platform,
      }),
    sagemoorWindowPart,
  });
}
