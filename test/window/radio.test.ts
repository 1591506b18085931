import { expect, onTestFinished, test } from 'vitest';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import { internetForTest } from '../support/played-internet.ts';
import { playStationDirectory, stationRow } from '../support/played-station-directory.ts';
import { playStations, STATION_URLS } from '../support/played-stations.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { openProgram } from './opened-program.ts';
import { pressOn, writeOn } from './page-acts.ts';

test('a person finds a station in the whole program, and hears it until the workspace locks', async () => {
  const internet = await internetForTest();
  const stations = playStations(internet);
  playStationDirectory(internet, [
    stationRow({ name: 'Tones of the day', url: STATION_URLS.titled }),
    stationRow({ name: 'Silence', url: STATION_URLS.dead }),
  ]);
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  process.env.DISPLAY = display.name;
  const { program, workspace, endHost } = await openProgram({
    build: SHIPPED,
    folder: await temporaryFolder(),
    ways: internet.ways,
    radioTrust: internet.tls,
  });
  onTestFinished(endHost);
  onTestFinished(program.shutdown);

  const page = await workspace();
  const textOf = (selector: string) => () =>
    page.value(`document.querySelector(${JSON.stringify(selector)})?.innerText.trim()`);
  const play = async (name: string) => {
    await writeOn(page, '.radio-room input', name);
    await expect.poll(textOf('.radio-room ul')).toMatch(new RegExp(`^${name}[^\n]*\n[^\n]*$`, 'i'));
    await pressOn(page, '.radio-room li button');
  };
  await pressOn(page, 'nav [title=Radio]');
  await play('silence');
  await expect.poll(textOf('.standing > div')).toContain('cannot be reached');

  await play('tones');
  await expect.poll(page.isAudible).toBe(true);
  await expect.poll(textOf('.standing > div')).toBe('Tones of the day\nA Tone');
  stations.announce('Another Tone');
  await expect.poll(textOf('.standing > div')).toBe('Tones of the day\nAnother Tone');

  expect(stations.listeners).toBe(1);
  await program.lockNow();
  await expect.poll(page.isAudible).toBe(false);
  await expect.poll(() => stations.listeners).toBe(0);
});
