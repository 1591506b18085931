/*
 * Plays a scanner's command line. Asked to list devices, it prints the names for one driver, one
 * on each line; otherwise it waits, draws a PDF and writes it to the output path. An unknown
 * device or an empty feeder ends the run with a message on the error stream and exit code 1.
 */
import { writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { grayscale, PageSizes, PDFDocument, rgb } from 'pdf-lib';

/** The outside scanning program, played for development and tests. What each scanner does, it is called. */
const SCANNERS = {
  wia: ['Scanner on the desk', 'Scanner without paper', 'Scanner that takes a minute'],
  twain: ['Scanner on the desk'],
  escl: ['סורק במסדרון'],
};

const { values } = parseArgs({
  // On a Mac it is told first that it has no window.
  allowPositionals: true,
  options: {
    ...{ listdevices: { type: 'boolean' }, noprofile: { type: 'boolean' } },
    ...{ force: { type: 'boolean' }, output: { type: 'string', short: 'o' } },
    ...{ device: { type: 'string' }, driver: { type: 'string' }, dpi: { type: 'string' } },
    ...{ bitdepth: { type: 'string' }, source: { type: 'string' }, pagesize: { type: 'string' } },
  },
});
if (values.listdevices) console.log(SCANNERS[values.driver].join('\n'));
else await scan(values);

async function scan({ output, device, driver, dpi, bitdepth, source, pagesize }) {
  if (!SCANNERS[driver].includes(device)) fail(`There is no scanner "${device}".`);
  if (device.includes('without paper')) {
    fail(`No paper in the feeder (S/N: AB12345, 192.168.0.7), nothing written to ${output}`);
  }
  // In milliseconds: the device with "a minute" in its name takes 60 seconds, the others one.
  await wait(device.includes('a minute') ? 60_000 : 1_000);
  const pdf = await PDFDocument.create();
  // The source decides the number of pages, so "duplex" gives four, labelled "Side 1 of 4" to
  // "Side 4 of 4".
  const sides = { glass: 1, feeder: 2, duplex: 4 }[source];
  for (let side = 1; side <= sides; side += 1) {
    const page = pdf.addPage(PageSizes.Letter);
    const color = bitdepth === 'color' ? rgb(0.1, 0.4, 0.7) : grayscale(0.4);
    page.drawRectangle({ x: 72, y: 560, width: 468, height: 120, color });
    const words = `Side ${side} of ${sides}\n${pagesize}, ${dpi} dpi, ${bitdepth}, ${source}`;
    page.drawText(words, { x: 72, y: 500, size: 18 });
  }
  writeFileSync(output, await pdf.save());
}

/**
 * Exits at once, so the steps after a call in scan do not run.
 */
function fail(words) {
  console.error(words);
  process.exit(1);
}
