/*
 * Measures how long the main side's event loop is held up while large data passes from the page
 * through the program. Each entry of the table is a script that runs in the workspace page, with
 * random bytes waiting in `given`. While it runs, a delay monitor in this process records the
 * longest stall, and `xdotool` plays the person who answers a save dialog. The script leaves its
 * result in the page's `ended`, which is polled until something is there; each round then adds its
 * worst stall to the printed line.
 */
import { execFile } from 'node:child_process';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { startVirtualDisplay } from '../display.mjs';
import { tell } from '../measure.ts';
import { openProgramWithSite } from './opening/opened-program.ts';

/** For how long the main side does nothing else, a lock included, while much passes by it. */
interface Road {
  /** What the page calls; it has so many bytes as `given`. */
  readonly call: string;
  /**
   * Left out, it counts as 0, and `given` is then an empty buffer.
   */
  readonly mib?: number;
  /** The dialog in which the person says where to. */
  readonly dialog?: RegExp;
}

const ROUNDS = 3;
/** What one round leaves behind is not the next one's. */
const REST_MS = 500;
/** Longer than any of it takes on a busy computer. */
const MOST_MS = 60_000;
const run = promisify(execFile);

/**
 * Leaves `id` in scope for what is pasted after it, and has to stand inside an async function
 * because it awaits.
 */
const KEEP = `const id = crypto.randomUUID();
  await fetch('/ws/files/' + id, { method: 'PUT', body: new Blob([given]) });`;
const ROADS: Readonly<Record<string, Road>> = {
  'a film of 200 MiB into the workspace': { mib: 200, call: `(async () => { ${KEEP} })()` },
  'a film of 200 MiB copied to the computer': {
    mib: 200,
    call: `(async () => {
      ${KEEP}
      const body = JSON.stringify({ files: [id] });
      const [ticket] = await (await fetch('/ws/copies', { method: 'POST', body })).json();
      const items = [{ ...ticket, name: 'film.mp4', folderPath: null }];
      return kelvoraLocal.files.copyToThisComputer({ items, suggestedName: 'film' });
    })()`,
    dialog: /Save/,
  },
  'saveToComputer, 50 MiB': {
    mib: 50,
    call: `kelvora.saveToComputer('film.pdf', new Blob([given]))`,
    dialog: /Save/,
  },
  'saveToComputer, 200 MiB': {
    mib: 200,
    call: `kelvora.saveToComputer('film.pdf', new Blob([given]))`,
    dialog: /Save/,
  },
  'saveFile, 50 MiB': { mib: 50, call: `kelvora.saveFile('film.mp4', given)` },
  'stageForDrag, 50 MiB': { mib: 50, call: `kelvora.stageForDrag('film.mp4', given)` },
  'a copied text of a million letters': { call: `kelvora.copyHTML('שלום '.repeat(200_000))` },
  'a text of 50 MiB that is too long to copy': { call: `kelvora.copyHTML('a'.repeat(50 << 20))` },
  'a screenshot': { call: 'kelvora.captureScreenshot().then(picture => picture.length)' },
  'a PDF of 38 MiB': { call: `pictures(24).then(toPdf)` },
};

/**
 * `getRandomValues` refuses more than 65536 bytes at once, so the noise is filled in pieces. Noise
 * hardly compresses, which keeps the pictures large: 24 of them at 640 × 640 × 4 bytes are 37.5
 * MiB of points. The `0` at the end makes a plain number the script's value instead of the
 * function assigned before it.
 */
const HELP = `
  globalThis.noise = size => {
    const bytes = new Uint8Array(size);
    for (let at = 0; at < size; at += 65536) crypto.getRandomValues(bytes.subarray(at, at + 65536));
    return bytes;
  };
  globalThis.pictures = async count => {
    const canvas = new OffscreenCanvas(640, 640);
    const pen = canvas.getContext('2d');
    let html = '<!doctype html><html><head></head><body>';
    for (let at = 0; at < count; at += 1) {
      const points = new Uint8ClampedArray(noise(640 * 640 * 4).buffer);
      pen.putImageData(new ImageData(points, 640, 640), 0, 0);
      const reader = new FileReader();
      reader.readAsDataURL(await canvas.convertToBlob());
      await new Promise(resolve => { reader.onload = resolve; });
      html += '<img src="' + reader.result + '">';
    }
    return html + '</body></html>';
  };
  globalThis.toPdf = html => {
    const marginsPx = { top: 40, right: 40, bottom: 40, left: 40 };
    const size = { fontSizePx: 10, lineHeight: 1, edgeOffsetPx: 10, minHeightPx: 10 };
    const headerFooterStyle = { ...size, color: '#000', fontFamily: 'Arial' };
    return kelvora
      .htmlToPdf(html, { marginsPx, direction: 'ltr', footer: 'Page', headerFooterStyle })
      .then(answer => answer.ok ? answer.pdf.byteLength : answer);
  };
  0`;

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const { program, workspace, endHost } = await openProgramWithSite(tmpdir());
const page = await workspace();
await page.run(HELP);

const delay = monitorEventLoopDelay({ resolution: 1 });
for (const [at, [name, road]] of Object.entries(ROADS).entries()) {
  await tell(name, async () => {
    const longest: string[] = [];
    let answer: unknown;
    for (let round = 0; round < ROUNDS; round += 1) {
      // New bytes are made for each round, before the monitor is reset, so that making them isn't
      // measured. For 50 MiB the size is 50 << 20, or 52,428,800 bytes.
      await page.run(`given = noise(${road.mib ?? 0} << 20).buffer`);
      await wait(REST_MS);
      delay.reset();
      delay.enable();
      // Road and round give each target its own name, such as `1-0` and `1-1`, so that no round
      // saves over the file of another and meets a question about replacing it.
      answer = await go(road, join(tmpdir(), `${at}-${round}`));
      // The monitor still runs during this rest, so a stall just after the answer counts too.
      await wait(REST_MS);
      delay.disable();
      // The monitor counts in nanoseconds: 45,000,000 becomes "45".
      longest.push((delay.max / 1e6).toFixed(0));
    }
    return `${longest.join(', ')} ms at most (${answer})`;
  });
}
await program.shutdown();
endHost();
await display.stop();
process.exit();

/**
 * Starts the call in the page, answers its dialog if it has one, and waits for `ended`. A result
 * becomes JSON text, so that even 0 or `false` counts as an answer for `soon`; `undefined` has no
 * JSON and becomes "done". A rejection is kept as text as well, and so shows up in the printed
 * line.
 */
async function go({ call, dialog }: Road, target: string): Promise<unknown> {
  await page.run(`ended = null; Promise.resolve(${call}).then(
    value => { ended = JSON.stringify(value) ?? 'done'; },
    error => { ended = String(error); })`);
  if (dialog) {
    await soon(async () => dialog.test(await xdotool('getactivewindow', 'getwindowname')));
    // Selecting everything first lets the typed path replace the suggested name. Return needs a
    // call of its own, because `type` takes all the words after it as text.
    await xdotool('key', 'ctrl+a', 'type', target);
    await xdotool('key', 'Return');
  }
  return soon(() => page.value('ended'));
}

/** The first answer that there is. */
async function soon(ask: () => Promise<unknown>): Promise<unknown> {
  const end = Date.now() + MOST_MS;
  while (Date.now() < end) {
    // Anything falsy, such as `null`, `false` or "", means "not yet" and is asked again.
    const answer = await ask();
    if (answer) return answer;
    await wait(20);
  }
  throw new Error(`not after ${MOST_MS / 1000} seconds`);
}

/** "" while no window is there to answer. */
function xdotool(...words: string[]): Promise<string> {
  return run('xdotool', words).then(
    ({ stdout }) => stdout,
    () => '',
  );
}
