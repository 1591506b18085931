import { Fragment } from 'preact';
import { useEffect } from 'preact/hooks';
import type { RadioSearchCode, RadioStation } from '../../../../src/shared/contracts/radio.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { PageText } from '../page-texts.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { Countries } from './countries.ts';
import type { Player, PlayerProblem } from './player.ts';
import type { Stations } from './stations.ts';

interface RadioWindowProps {
  readonly stations: Stations;
  readonly player: Player;
  readonly countries: Countries;
}

export function RadioWindow({ stations, player, countries }: RadioWindowProps) {
  useChanges(stations.onChange);
  useChanges(player.onChange);
  useEffect(() => void stations.search(), []);
  const { found, isSearching } = stations.state();
  const now = player.state();
  const chosen = now.is === 'off' ? null : now.station.id;
  return (
    <div class="list-room radio-room">
      <form
        onSubmit={event => {
          event.preventDefault();
          void stations.search();
        }}
      >
        <input
          type="search"
          class="typed"
          // The directory takes no longer name of a country or style.
          maxLength={60}
          aria-label={texts.findStation}
          placeholder={texts.findStation}
          defaultValue={stations.typed()}
          onInput={({ currentTarget }) => stations.type(currentTarget.value)}
        />
      </form>
      {found.length === 0 && <NoStations stations={stations} />}
      <ul class="rows" aria-busy={isSearching}>
        {found.map(station => (
          <li key={station.id}>
            <button
              type="button"
              aria-current={station.id === chosen}
              onClick={() => player.play(station)}
            >
              <Icon drawn="M3.5 2v8l6-4z" />
              <span>
                <bdi>{station.name}</bdi>
                <About station={station} countries={countries} />
              </span>
            </button>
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

/** In place of a list. */
function NoStations({ stations }: Pick<RadioWindowProps, 'stations'>) {
  const { isSearching, problem } = stations.state();
  const words = problem ? SEARCH_PROBLEMS[problem] : isSearching ? 'searching' : 'noStations';
  return (
    <div class="nothing">
      <p role="status">{texts[words]}</p>
      {problem && (
        <button type="button" class="plain" onClick={stations.search}>
          {texts.tryAgain}
        </button>
      )}
    </div>
  );
}

/** The tags that stations give themselves are many; the first say most. */
const SHOWN_TAGS = 2;

function About({
  station: { country, countryCode, tags },
  countries,
}: {
  readonly station: RadioStation;
  readonly countries: Countries;
}) {
  const from = countryCode === '' ? country : countries.nameOf(countryCode);
  const parts = [from, ...tags.slice(0, SHOWN_TAGS)].filter(part => part !== '');
  return (
    <small>
      {parts.map((part, place) => (
        <Fragment key={part}>
          {place > 0 && ' · '}
          <bdi>{part}</bdi>
        </Fragment>
      ))}
    </small>
  );
}

const PROBLEMS: Readonly<Record<PlayerProblem, PageText>> = {
  offline: 'offline',
  gone: 'stationGone',
  silent: 'stationSilent',
  unplayable: 'stationUnplayable',
  insecure: 'stationInsecure',
  blocked: 'stationBlocked',
  unavailable: 'noRadio',
  'broken-off': 'broadcastBroken',
};

/** Trying again would not help. */
const LASTING: readonly PlayerProblem[] = ['gone', 'insecure', 'blocked'];

function NowPlaying({ player }: Pick<RadioWindowProps, 'player'>) {
  const now = player.state();
  if (now.is === 'off') return null;
  const { station } = now;
  return (
    <div class="standing">
      <div>
        <bdi>{station.name}</bdi>
        {now.is === 'playing' && now.title && (
          <small>
            <bdi>{now.title}</bdi>
          </small>
        )}
        <small role="status" class={now.is === 'failed' ? 'problem' : ''}>
          {now.is === 'tuning' && texts.tuning}
          {now.is === 'failed' && texts[PROBLEMS[now.problem]]}
        </small>
      </div>
      {now.is === 'failed' && !LASTING.includes(now.problem) ? (
        <button type="button" class="plain" onClick={() => player.play(station)}>
          {texts.tryAgain}
        </button>
      ) : (
        <button type="button" class="plain" onClick={player.stop}>
          {now.is === 'failed' ? texts.close : texts.stop}
        </button>
      )}
    </div>
  );
}
