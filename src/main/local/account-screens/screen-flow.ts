import type {
  AccountChange,
  AccountSentence,
} from '../../../shared/contracts/account-screens-view.ts';
import type { AccountScreen } from '../windows/controller-ports.ts';
import { type StepEnd, says } from './account-changes.ts';
import { ACCOUNT_PAGE, type Page } from './account-page.ts';
import {
  type AccountReading,
  hasSignIn,
  NOTHING_READ,
  readAccount,
  type ScreensClient,
  unreadAccount,
} from './account-reading.ts';
import type { AccountScreensPorts } from './account-screens.ts';
import { codeSentence, isAnswerLost, onlyTheConnectionEnded } from './account-sentences.ts';

export type ScreenFlow = ReturnType<typeof screenFlow>;

/** Leads from one account screen to the next, with the reading and the waiting in between. */
export function screenFlow({
  accountClient: client,
  sendDocumentAcceptances,
  accountHas,
  onChange,
}: Pick<
  AccountScreensPorts,
  'accountClient' | 'sendDocumentAcceptances' | 'accountHas' | 'onChange'
>) {
  let opening: object | null = null;
  let page = ACCOUNT_PAGE;
  let reading = NOT_READ;
  /** What the person waits for; once it is another, or none, the earlier one changes nothing. */
  let awaited: object | null = null;
  let watched: readonly (() => void)[] = [];

  /** Open, with nothing under way: only then the person's next step counts. */
  const isFree = () => opening !== null && awaited === null;

  function show(next: Page): true {
    page = next;
    onChange();
    return true;
  }

  function choose(change: AccountChange): true {
    return show({ ...ACCOUNT_PAGE, screen: 'change', change });
  }

  function finish(end: StepEnd, change: AccountChange | null = null): true {
    return show({ ...ACCOUNT_PAGE, screen: 'done', end, change });
  }

  function go(screen: AccountScreen): true {
    const { signedIn, details } = reading;
    if (isOfComputer(screen)) return choose({ kind: screen });
    if (screen === 'delete' && details?.deletion === null) return choose({ kind: 'delete' });
    const shown = signedIn && (screen === 'computers' || screen === 'rename') ? screen : 'account';
    return show({ ...ACCOUNT_PAGE, screen: shown });
  }

  /** Lets the person wait for the work; null when the screens were closed meanwhile. */
  async function whileBusy<T>(shown: Page, work: () => Promise<T>): Promise<T | null> {
    const mine = {};
    awaited = mine;
    show(shown);
    const result = await work();
    if (awaited !== mine) return null;
    awaited = null;
    return result;
  }

  async function read(shown: Partial<Page>): Promise<AccountReading | null> {
    const newest = await whileBusy({ ...ACCOUNT_PAGE, screen: 'working', ...shown }, () =>
      readAccount(client(), sendDocumentAcceptances).catch(() =>
        unreadAccount('unexpected-failure'),
      ),
    );
    reading = newest ?? reading;
    // One of them is this one, or they could not be read.
    if (newest?.computers.length) accountHas(newest.computers.map(({ deviceId }) => deviceId));
    return newest;
  }

  /** Reads the account anew and goes to the screen. */
  async function load(screen: AccountScreen): Promise<true> {
    const newest = await read({ onlyReads: true });
    if (newest === null) return true;
    if (newest.refusal === null) return go(screen);
    return show({ ...ACCOUNT_PAGE, screen: 'done', end: says(newest.refusal), onlyReads: true });
  }

  function watch(account: ScreensClient) {
    const showBrowser = (inBrowser: boolean) => () => {
      if (awaited !== null) show({ ...page, inBrowser });
    };
    return [
      account.onChange(() => {
        const wasRead = isFree() && reading !== NOT_READ;
        if (wasRead && hasSignIn(account) !== reading.signedIn) void load('account');
      }),
      account.onSignInBrowserOpened(showBrowser(true)),
      account.onSignInReturned(showBrowser(false)),
    ];
  }

  return Object.freeze({
    get page() {
      return page;
    },
    get reading() {
      return reading;
    },
    get busy() {
      return awaited !== null;
    },
    /** Another one with each opening, and null while closed. */
    get opening() {
      return opening;
    },
    isFree,

    open(screen: AccountScreen) {
      if (awaited !== null && !(page.onlyReads && isOfComputer(screen))) return;
      awaited = null;
      if (opening === null) {
        watched = watch(client());
        opening = {};
      }
      if (isOfComputer(screen) || reading !== NOT_READ) go(screen);
      else void load(screen);
    },
    close() {
      for (const unwatch of watched) unwatch();
      watched = [];
      // No browser opens, or stays open, for whoever comes next.
      if (awaited !== null) client().cancelSignIn();
      opening = null;
      page = ACCOUNT_PAGE;
      reading = NOT_READ;
      awaited = null;
    },
    show,
    choose,
    finish: (end: StepEnd) => finish(end),
    load,
    /**
     * Runs the step and reads the account again. Then it shows the step's result, or the next
     * screen if there is nothing to tell the user.
     */
    async run(
      change: AccountChange | null,
      step: () => Promise<StepEnd>,
      next: AccountScreen = change && 'deviceId' in change ? 'computers' : 'account',
    ) {
      const wasSignedIn = reading.signedIn;
      const answered = await whileBusy({ ...ACCOUNT_PAGE, screen: 'working', change }, () =>
        step().catch(() => says(codeSentence('unexpected-failure'))),
      );
      const newest = answered && (await read({ change }));
      if (!answered || !newest) return true;
      const end = answered.resultFrom?.(newest) ?? answered;
      // If this computer was signed out meanwhile, the account screen shows that. So messages about
      // an ended connection or a lost answer are left out.
      const hasLeft = wasSignedIn && !newest.signedIn;
      const isTold = (one: AccountSentence) =>
        onlyTheConnectionEnded(one) || (one.key === 'code' && isAnswerLost(one.code));
      const sentences = end.sentences.filter(one => !hasLeft || !isTold(one));
      return sentences.length > 0 ? finish({ ...end, sentences }, change) : go(next);
    },
    whileBusy,
  });
}

/** Told apart from a reading that found nobody signed in. */
const NOT_READ: AccountReading = { ...NOTHING_READ };

/** It needs nothing of the account, whose service may be silent. */
function isOfComputer(screen: AccountScreen): screen is 'pin' | 'recovery-key' {
  return screen === 'pin' || screen === 'recovery-key';
}
