/*
 * Sets the scene for an update that is downloaded but not yet installed: a folder with an
 * installer that can really be run, the manifest entry that describes it, and the functions an
 * install calls. Those functions note their calls in arrays that the caller reads afterwards,
 * while the installer, a process of its own, leaves its trace in a file.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { downloadPath } from '../../../../src/main/local/updates/fetching/downloads-folder.ts';
import type { UpdateFile } from '../../../../src/main/local/updates/signed/update-manifest.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import type { UpdateNotice } from '../../../../src/main/local/updates/telling/update-notice.ts';
import {
  type StartInstaller,
  startWindowsInstaller,
} from '../../../../src/main/local/updates/windows/windows-installer.ts';
import { programs } from '../../../../src/platform/programs.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/** The installer of 1.1.0 on a computer with 1.0.0: a true program that writes down how it was started. */
export async function waitingInstaller() {
  const folder = await temporaryFolder();
  const record = join(folder, 'started');
  // JSON.stringify quotes the path as a JavaScript text. Each start appends its arguments and a
  // semicolon, so the switches --updated and --force-run leave '--updated --force-run;'.
  const program = `#!/usr/bin/env node
require('node:fs').appendFileSync(${JSON.stringify(record)}, process.argv.slice(2).join(' ') + ';');`;
  // Size and hash are worked out from the program itself, so the file on disk agrees with its
  // entry.
  const file: UpdateFile = {
    platform: 'win32',
    arch: 'x64',
    kind: 'nsis',
    path: 'files/kelvora-1.1.0.exe',
    size: Buffer.byteLength(program),
    sha512: createHash('sha512').update(program).digest('base64'),
    signer: { thumbprints: ['A'.repeat(40), 'B'.repeat(40)] },
  };
  const path = downloadPath(folder, file);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, program, { mode: 0o755 });

  const log: string[] = [];
  const told: string[] = [];
  const signatures: string[] = [];
  // For at-start-hidden the program is started directly with the mode as its argument, so the
  // record reads 'at-start-hidden;'. Other modes take the real way through startWindowsInstaller.
  const startInstaller: StartInstaller = (at, mode) =>
    mode === 'at-start-hidden'
      ? programs.startDetached(at, [mode])
      : startWindowsInstaller(at, programs.startDetached, mode);
  return {
    folder,
    file,
    path,
    /** How each start of it was, in the order of their ends. */
    starts: () => (existsSync(record) ? readFileSync(record, 'utf8') : ''),
    installed: parseVersion('1.0.0', 'installed'),
    clock: manualClock(),
    log,
    /** The kinds of the notices. */
    told,
    // push returns the new length, which is at least 1, so this resolves to true each time.
    tell: async ({ kind }: UpdateNotice) => told.push(kind) > 0,
    /** The files whose code signature was checked. */
    signatures,
    // Resolves for whatever path it is given, so the signature does not stop an install here.
    checkSignature: async (at: string): Promise<void> => {
      signatures.push(at);
    },
    startInstaller,
    isThere: () => existsSync(path),
  };
}
