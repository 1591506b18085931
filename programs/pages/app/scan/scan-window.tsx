/*
 * Draws the scanning room from the state that Scans holds, and draws it anew whenever that tells
 * of a change. Showing the room starts a search; the form appears once there are scanners, and a
 * search that found none leads to a button for another try and the places that were looked in. The
 * form keeps the person's choices to itself until it is sent, and then turns them into one set of
 * scan options. The outcome comes back through the status line, not through the form.
 */
import { useEffect, useRef, useState } from 'preact/hooks';
import type { ScanOptions } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import { Act } from '../desk/acts.tsx';
import { useKeptKeyboard } from '../desk/kept-keyboard.ts';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import type { Scanner, Scans } from './scans.ts';

/**
 * Choice finds a key again by its position, so the order of a map is also the order of its
 * options.
 */
const RESOLUTIONS = new Map(
  ([100, 150, 200, 300, 400, 600, 1200] as const).map(count => [
    count,
    filled(texts.dotsPerInch, { count }),
  ]),
);
const COLOURS = new Map([
  ['Color', texts.colour],
  ['Grayscale', texts.grey],
  ['BlackWhite', texts.blackAndWhite],
] as const);
const PAPERS = new Map([
  ['glass', texts.onGlass],
  ['feeder', texts.inFeeder],
  ['both', texts.bothSides],
] as const);
/**
 * The person makes one choice where the scanner takes two settings: 'both' becomes source 'Feeder'
 * with duplex true, 'feeder' the same source with duplex false. The keys have to match those of
 * PAPERS.
 */
const SOURCES = {
  glass: { source: 'Flatbed', duplex: false },
  feeder: { source: 'Feeder', duplex: false },
  both: { source: 'Feeder', duplex: true },
} as const;

export function ScanWindow({ scans }: { readonly scans: Scans }) {
  useChanges(scans.onChange);
  // While a search or a scan is under way this does nothing, so opening the room again during a
  // scan does not disturb it.
  useEffect(() => void scans.look(), []);
  // Not yet looked for and none found are drawn alike here; wordsOf tells them apart.
  const scanners = scans.scanners() ?? [];
  const state = scans.state();
  const problem = scans.problem();
  const isMissing = problem === 'SCAN_NAPS2_NOT_INSTALLED';
  const searched = scans.searched();
  return (
    <div class="scan-room">
      {scanners.length > 0 && <ScanForm scans={scans} scanners={scanners} />}
      <p role="status" class={problem === null ? '' : 'problem'}>
        {wordsOf(scans)}
      </p>
      {state === 'scanning' && <progress aria-label={texts.scanning} />}
      {state === 'resting' && scanners.length === 0 && problem !== 'SCAN_NOT_HERE' && (
        <div class="buttons">
          {isMissing && (
            <Act look="primary" name={texts.getScanningProgram} act={scans.getProgram} />
          )}
          <Act name={texts.tryAgain} act={scans.look} />
        </div>
      )}
      {state === 'resting' && searched.length > 0 && (
        <details>
          <summary>{texts.whereSearched}</summary>
          <ul dir="ltr">
            {searched.map(place => (
              <li key={place}>{place}</li>
            ))}
          </ul>
        </details>
      )}
    </div>
  );
}

interface ScanFormProps {
  readonly scans: Scans;
  readonly scanners: readonly Scanner[];
}

function ScanForm({ scans, scanners }: ScanFormProps) {
  const [place, setPlace] = useState(0);
  const [dpi, setDpi] = useState<ScanOptions['dpi']>(300);
  const [colorMode, setColorMode] = useState<ScanOptions['colorMode']>('Color');
  const [paper, setPaper] = useState<keyof typeof SOURCES>('glass');
  const begin = useRef<HTMLButtonElement>(null);
  useKeptKeyboard(begin, scans.state());
  // A room that is opened again shows the last list while a new search runs, so the list can
  // become shorter under a chosen place. With place 2 and one scanner left, the first one is used.
  const scanner = scanners[place] ?? scanners[0];
  // Keyed by place and not by name, since the same name can stand in the list once for each
  // driver.
  const names = new Map(scanners.map((_, place) => [place, nameOf(place, scanners)]));
  return (
    <form
      onSubmit={event => {
        // Otherwise the browser would send the form itself and leave the page.
        event.preventDefault();
        if (!scanner) return;
        const { name: device, driver } = scanner;
        void scans.scan({ device, driver, dpi, colorMode, ...SOURCES[paper] });
      }}
    >
      <Choice name={texts.scan} all={names} chosen={place} choose={setPlace} />
      <Choice name={texts.paperPlace} all={PAPERS} chosen={paper} choose={setPaper} />
      <Choice name={texts.colours} all={COLOURS} chosen={colorMode} choose={setColorMode} />
      <Choice name={texts.resolution} all={RESOLUTIONS} chosen={dpi} choose={setDpi} />
      <button ref={begin} type="submit" class="primary" disabled={scans.state() !== 'resting'}>
        {texts.scanNow}
      </button>
      <small>{texts.footOfSheet}</small>
    </form>
  );
}

interface ChoiceProps<Value extends string | number> {
  readonly name: string;
  /** Each with its words. */
  readonly all: ReadonlyMap<Value, string>;
  readonly chosen: Value;
  readonly choose: (value: Value) => void;
}

function Choice<Value extends string | number>(props: ChoiceProps<Value>) {
  const { name, all, chosen, choose } = props;
  return (
    <label>
      {name}
      <span class="choice">
        <select
          class="typed"
          value={chosen}
          onChange={({ currentTarget }) => {
            // A select gives its value as text, which would turn a resolution into a string. The
            // position leads back to the key in its own type: index 3 of the resolutions gives the
            // number 300. With nothing selected the index is -1, and no choice is passed on.
            const value = [...all.keys()][currentTarget.selectedIndex];
            if (value !== undefined) choose(value);
          }}
        >
          {Array.from(all, ([value, words]) => (
            <option key={value} value={value}>
              {words}
            </option>
          ))}
        </select>
        <Icon drawn="M2.5 4.5L6 8l3.5-3.5" />
      </span>
    </label>
  );
}

/** One scanner may be reached in several ways: only then does the way have to be told. */
function nameOf(place: number, scanners: readonly Scanner[]): string {
  const { name = '', driver = '' } = scanners[place] ?? {};
  // Two entries named Desk with the drivers wia and twain become Desk (WIA) and Desk (TWAIN); a
  // name that occurs once stays as it is.
  const isOnly = scanners.filter(other => other.name === name).length === 1;
  return isOnly ? name : `${name} (${driver.toUpperCase()})`;
}

/**
 * A code that is not listed here gets the general words of notDone.
 */
const PROBLEMS: Readonly<Record<string, PageText>> = {
  SCAN_NAPS2_NOT_INSTALLED: 'noScanningProgram',
  SCAN_NOT_HERE: 'noScanningHere',
  SCAN_BUSY: 'busy',
  SCAN_TIMEOUT: 'scanTooLate',
  SCAN_NO_OUTPUT: 'nothingScanned',
  SCAN_TOO_LARGE: 'scanTooLarge',
  SCAN_INVALID_DEVICE: 'scannerNotUsable',
};
/**
 * What follows the colon is shown in the scanner's own words. The bare SCAN_FAILED that Scans sets
 * when a call throws does not match and falls through to notDone.
 */
const TOLD_FAILURE = 'SCAN_FAILED: ';

/**
 * The state is asked first because the problem is null while work is under way. An empty list
 * means that a search has ended without a find; before the first search the list is null and
 * nothing is said.
 */
function wordsOf(scans: Scans): string {
  const problem = scans.problem();
  if (scans.state() === 'looking') return texts.lookingForScanners;
  if (scans.state() === 'scanning') return texts.scanning;
  if (problem === null) return scans.scanners()?.length === 0 ? texts.noScanners : '';
  if (problem.startsWith(TOLD_FAILURE)) {
    return filled(texts.scannerSays, { words: problem.slice(TOLD_FAILURE.length) });
  }
  return texts[PROBLEMS[problem] ?? 'notDone'];
}
