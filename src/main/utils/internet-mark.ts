import { readFile, writeFile } from 'node:fs/promises';
import type { Programs } from '../../platform/programs.ts';

/** Zone 3 is the internet. */
const LOCAL_ZONE_IDENTIFIER_TEXT = '[ZoneTransfer]\r\nZoneId=3\r\n';
const LOCAL_QUARANTINE_ATTRIBUTE = 'com.apple.quarantine';
const LOCAL_XATTR_PROGRAM = '/usr/bin/xattr';
const LOCAL_XATTR_TIMEOUT_MS = 10_000;

export interface InternetMarkPorts {
  readonly platform: NodeJS.Platform;
  readonly writeStream: (path: string, text: string) => Promise<void>;
  /** With it a mark counts only once it reads back as written. */
  readonly readStream?: ((path: string) => Promise<string>) | undefined;
  /** Rejects unless the program ended well. */
  readonly runXattr: (args: readonly string[]) => Promise<void>;
  readonly now: () => number;
}

/** Answers whether the file now counts as downloaded from the internet; it never rejects. */
export type InternetMark = (file: string) => Promise<boolean>;

/**
 * The computer then opens what came out of the workspace as carefully as any download. Only Windows
 * and macOS have such a mark.
 */
export function createInternetMark(ports: InternetMarkPorts): InternetMark {
  const { platform, writeStream, readStream, runXattr, now } = ports;

  async function mark(file: string): Promise<boolean> {
    if (platform === 'darwin') {
      await runXattr(['-w', LOCAL_QUARANTINE_ATTRIBUTE, localQuarantineValue(now()), file]);
      return true;
    }
    if (platform !== 'win32') return false;
    const stream = `${file}:Zone.Identifier`;
    await writeStream(stream, LOCAL_ZONE_IDENTIFIER_TEXT);
    return readStream === undefined || (await readStream(stream)) === LOCAL_ZONE_IDENTIFIER_TEXT;
  }

  return async file => file !== '' && !file.includes('\0') && mark(file).catch(() => false);
}

export function nodeInternetMarkDeps(
  programs: Pick<Programs, 'run'>,
  platform: NodeJS.Platform,
): Required<InternetMarkPorts> {
  return {
    platform,
    writeStream: (path, text) => writeFile(path, text),
    readStream: path => readFile(path, 'utf8'),
    async runXattr(args) {
      const limitMs = LOCAL_XATTR_TIMEOUT_MS;
      const { code } = await programs.run(LOCAL_XATTR_PROGRAM, args, { limitMs });
      if (code !== 0) throw new Error('The attribute was not set.');
    },
    now: Date.now,
  };
}

/** Flags, time, who wrote the file, and no event. */
function localQuarantineValue(nowMs: number): string {
  return `0081;${Math.floor(nowMs / 1000).toString(16)};Kelvora;`;
}
