import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, it } from 'vitest';
import { openInstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { localPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { readOptional } from '../../../../src/shared/atomic-file.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const COMPUTERS = 8;
const LIVES = 3;
/** One more than the program has to tell before it goes on for ever. */
const MOST_TOLD = 7;
/** About as long as one thing takes it. */
const STEP_MS = 20;
let lives = 0;

it('loses nothing that it told, whenever it is killed', async () => {
  const folder = await temporaryFolder();
  const program = join(folder, 'program.mjs');
  await build({
    entryPoints: [join(import.meta.dirname, 'killed-program.ts')],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  const ends = new Set<string>();

  async function useComputer(directory: string) {
    const key = randomBytes(32);
    const pin = randomBytes(8).toString('hex');
    const told = new Map<string, string>();
    for (let life = 0; life < LIVES; life += 1) {
      const last = await runAndKill(program, [directory, key.toString('hex'), pin], told);
      ends.add(last);
    }

    const keyStore = memoryKeyStore(key);
    const vault = await openInstallationVault({
      directory,
      keyStore,
      workspaceExists: async () => false,
    });
    const keys = told.get('recoveryKey')?.split('+');
    if (keys) await Promise.any(keys.map(vault.checkRecoveryKey));
    // Else the first run, which never came, would ask for a proof that nobody has.
    expect(vault.neverBound()).toBe(true);
    // Else the person would have to write down one more.
    if (told.has('acknowledged')) expect(vault.status().recovery).toBe('confirmed');

    const { installationId } = vault;
    const unlock = join(directory, 'unlock');
    const derive = async (secret: Buffer, salt: Buffer) => Buffer.concat([secret, salt], 32);
    const pins = localPinStore({ directory: unlock, keyStore, installationId, derive });
    const state = await pins.state();
    if (told.has('pin') || state !== 'none') expect(await pins.verify(pin)).toEqual({ ok: true });

    const file = await readOptional(join(directory, 'file'));
    if (told.has('file')) expect(file).not.toBeNull();
    if (file !== null) expect(file.toString()).toMatch(/^(\d)\1{199999}$/);
  }

  const computers = Array.from({ length: COMPUTERS }, (_, at) => join(folder, `computer-${at}`));
  await Promise.all(
    Array.from({ length: 4 }, async () => {
      for (let next = computers.pop(); next !== undefined; next = computers.pop()) {
        await useComputer(next);
      }
    }),
  );
  expect(ends.size).toBeGreaterThan(1);
});

/** Answers the last thing that the program told. */
async function runAndKill(
  program: string,
  args: readonly string[],
  told: Map<string, string>,
): Promise<string> {
  const child = spawn(process.execPath, [program, ...args], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  // By turns: some end soon, others late.
  lives += 1;
  let left = 1 + (lives % MOST_TOLD);
  child.stdout.setEncoding('utf8').on('data', text => {
    output += text;
    left -= 1;
    if (left === 0) setTimeout(() => child.kill('SIGKILL'), Math.random() * STEP_MS);
  });
  const [, signal] = await once(child, 'close');
  expect(signal).toBe('SIGKILL');
  const lines = output.trimEnd().split('\n');
  for (const line of lines) {
    const [name = '', value = ''] = line.split(' ');
    // Until a new key is told as confirmed, the person has the earlier one on paper too.
    if (name === 'newKey') told.set('recoveryKey', `${told.get('recoveryKey')}+${value}`);
    else told.set(name, value);
  }
  return lines.at(-1)?.split(' ')[0] ?? '';
}
