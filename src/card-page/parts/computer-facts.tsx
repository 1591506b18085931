/*
 * Draws what tells one computer from another: its name, a mark for the current one, and a small
 * line with the platform and times. ComputerFacts includes ComputerTimes, which also serves alone
 * where the name already stands in the title.
 */
import type { ComputerView, Moment } from '../../shared/contracts/local-window-contract.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { useCard } from '../card-context.ts';

interface ComputerFactsProps {
  readonly computer: Pick<ComputerView, 'deviceId' | 'name' | 'platform' | 'added' | 'lastUsed'> & {
    readonly current?: boolean;
  };
}

/**
 * Both tables need the same three keys, and the type of told holds them to it.
 */
const ADDED = {
  today: 'computerAddedToday',
  yesterday: 'computerAddedYesterday',
  earlier: 'computerAdded',
} as const;
const LAST_USED = {
  today: 'computerLastUsedToday',
  yesterday: 'computerLastUsedYesterday',
  earlier: 'computerLastUsed',
} as const;

/** A computer as the person may recognise it. */
export function ComputerFacts({ computer }: ComputerFactsProps) {
  const { t, computerName } = useCard();
  const { deviceId, name, current = false } = computer;
  // The id lets a button elsewhere on the card be described by this name. bdi keeps a name written
  // in the other direction from disturbing the text around it.
  return (
    <div>
      <strong id={deviceId}>
        <bdi>{computerName(name)}</bdi>
      </strong>
      {current && <span class="mark">{t('computerThis')}</span>}
      <ComputerTimes computer={computer} />
    </div>
  );
}

/** By them alone the person tells computers of the same name apart. */
export function ComputerTimes({ computer: { platform, added, lastUsed } }: ComputerFactsProps) {
  const { t } = useCard();
  // A moment without a day counts as earlier, and a null moment stays null. With lastUsed null,
  // the line holds just the platform and the added time, with one dot between them.
  const told = (moment: Moment | null, keys: Record<keyof typeof ADDED, UiKey>) =>
    moment && t(keys[moment.day ?? 'earlier'], { date: moment.date, time: moment.time });
  const facts = [
    t(platform === 'macos' ? 'platformMac' : 'platformWindows'),
    told(added, ADDED),
    told(lastUsed, LAST_USED),
  ];
  return <small>{facts.filter(Boolean).join(' · ')}</small>;
}
