/*
 * Draws the radio: a search field, the stations found, and a bar for the station chosen last. It
 * keeps no state of its own. What is typed and pressed goes to the stations and the player, and
 * their changes draw it anew. So it works alike with a player in this page and with one that only
 * passes the wishes on to another window.
 */
import { Fragment } from 'preact';
import { useEffect } from 'preact/hooks';
import type { RadioSearchCode, RadioStation } from '../../../../src/shared/contracts/radio.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import { Act, firstPress } from '../desk/acts.tsx';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { LocalNames } from './local-names.ts';
import type { Player } from './player.ts';
import { LASTING, type PlayerProblem, type PlayerState } from './player-state.ts';
import type { Stations } from './stations.ts';

interface RadioWindowProps {
  readonly stations: Stations;
  readonly player: Player;
  readonly names: LocalNames;
}

export function RadioWindow({ stations, player, names }: RadioWindowProps) {
  useChanges(stations.onChange);
  useChanges(player.onChange);
  // Brings a list before anything is typed. When the window is opened again with the same words
  // and no problem, the search returns without asking the directory a second time.
  useEffect(() => void stations.search(), []);
  const { found, isSearching } = stations.state();
  return (
    <div class="list-room radio-room">
      <form
        onSubmit={event => {
          // The browser would otherwise submit the form and load the page anew. The search that
          // follows drops the pause still running after the last letter, so nothing is asked
          // twice.
          event.preventDefault();
          void stations.search();
        }}
      >
        <input
          type="search"
          data-first
          class="typed"
          // The directory takes no longer name of a country or style.
          maxLength={60}
          aria-label={texts.findStation}
          placeholder={texts.findStation}
          defaultValue={stations.typed()}
          onInput={({ currentTarget }) => stations.type(currentTarget.value)}
        />
      </form>
      <NoStations stations={stations} />
      <ul class="rows" aria-busy={isSearching}>
        {found.map(station => (
          <li key={station.id}>
            <StationButton station={station} player={player} names={names} />
          </li>
        ))}
      </ul>
      <NowPlaying player={player} />
    </div>
  );
}

const SEARCH_PROBLEMS: Readonly<Record<RadioSearchCode, PageText>> = {
  network: 'offline',
  'directory-unavailable': 'noStationList',
  'radio-unavailable': 'noRadio',
  'invalid-query': 'noStations',
};

/** In place of a list. It stands there always: only then is what it comes to say read out. */
function NoStations({ stations }: Pick<RadioWindowProps, 'stations'>) {
  const { found, isSearching, problem } = stations.state();
  // A problem goes before the search, and both before an empty result. The words show only while
  // there are no rows: a new search over an old list leaves that list standing and says nothing.
  const words = problem ? SEARCH_PROBLEMS[problem] : isSearching ? 'searching' : 'noStations';
  return (
    <div class={found.length === 0 ? 'nothing' : ''}>
      <p role="status">{found.length === 0 && texts[words]}</p>
      {problem && <Act name={texts.tryAgain} act={stations.search} />}
    </div>
  );
}

/** The tags that stations give themselves are many; the first say most. */
const SHOWN_TAGS = 2;

function StationButton({
  station,
  player,
  names,
}: Omit<RadioWindowProps, 'stations'> & { readonly station: RadioStation }) {
  const now = player.state();
  // A stopped or failed station does not count as on, so pressing its row plays it again.
  const isOn = (now.is === 'tuning' || now.is === 'playing') && now.station.id === station.id;
  const { country, countryCode, tags } = station;
  const from = countryCode === '' ? country : names.ofCountry(countryCode);
  // Some stations have their country among their tags.
  const parts = new Set([from, ...tags.slice(0, SHOWN_TAGS).map(names.ofStyle)]);
  // The set compares exact spelling: a country shown as Cuba with the tags Cuba and jazz leaves
  // two parts, Cuba · jazz. An empty country or tag must go, or a dot would stand beside nothing.
  parts.delete('');
  return (
    <button
      type="button"
      aria-pressed={isOn}
      onClick={firstPress(isOn ? player.stop : () => player.play(station))}
    >
      <Icon drawn={isOn ? 'M2.5 2.5h7v7h-7z' : 'M3.5 2v8l6-4z'} />
      <span>
        <bdi>{station.name}</bdi>
        <small>
          {[...parts].map((part, place) => (
            <Fragment key={part}>
              {place > 0 && ' · '}
              <bdi>{part}</bdi>
            </Fragment>
          ))}
        </small>
      </span>
    </button>
  );
}

const PROBLEMS: Readonly<Record<PlayerProblem, PageText>> = {
  'radio-unavailable': 'noRadio',
  'station-unknown': 'stationGone',
  'unsupported-format': 'stationUnplayable',
  'insecure-station-blocked': 'stationInsecure',
  'blocked-by-site-filter': 'stationBlocked',
  offline: 'offline',
  silent: 'stationSilent',
  'broken-off': 'broadcastBroken',
};

function NowPlaying({ player }: Pick<RadioWindowProps, 'player'>) {
  const now = player.state();
  if (now.is === 'off') return null;
  // False unless something plays, and null until the station has told a title. In both cases the
  // status line names the state instead; with a title it stays in place, but empty.
  const title = now.is === 'playing' && now.title;
  const { name, act } = actFor(now, player);
  return (
    <div class="standing">
      <div>
        <bdi>{now.station.name}</bdi>
        {title && (
          <small>
            <bdi>{title}</bdi>
          </small>
        )}
        <small role="status" class={now.is === 'failed' ? 'problem' : ''}>
          {!title && texts[now.is === 'failed' ? PROBLEMS[now.problem] : now.is]}
        </small>
      </div>
      <Act name={name} act={firstPress(act)} />
    </div>
  );
}

function actFor(now: Exclude<PlayerState, { readonly is: 'off' }>, player: Player) {
  const play = () => player.play(now.station);
  if (now.is === 'stopped') return { name: texts.play, act: play };
  if (now.is !== 'failed') return { name: texts.stop, act: player.stop };
  // Stopping a failed station turns the player off, and the bar disappears with it. That is why
  // the act that stops also serves to close.
  if (LASTING.includes(now.problem)) return { name: texts.close, act: player.stop };
  return { name: texts.tryAgain, act: play };
}
