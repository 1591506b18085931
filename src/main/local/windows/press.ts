import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import type { Guard } from '../../../shared/strict-read.ts';

/** One press of the person on the card that is drawn now. */
interface Press {
  readonly view: LocalWindowView;
  /** The card offers it. */
  readonly isOffered: boolean;
  readonly values: readonly unknown[];
}

/** Answers false to what does not fit or cannot be served. */
export type Ask = (press: Press) => unknown;

export const offered =
  (ask: Ask): Ask =>
  press =>
    press.isOffered && ask(press);

/** Only where that card offers it. */
export const on = (screen: WindowScreen, ask: Ask): Ask =>
  offered(press => press.view.screen === screen && ask(press));

/** Not while a page's file dialog may lie over what is typed. */
export const inTheOpen =
  (ask: Ask): Ask =>
  press =>
    !press.view.pageDialogOpen && ask(press);

export const bare =
  (run: () => unknown): Ask =>
  ({ values }) =>
    values.length === 0 && run();

export const one =
  <T>(guard: Guard<T>, run: (value: T) => unknown): Ask =>
  ({ values: [value, ...more] }) =>
    more.length === 0 && guard(value) && run(value);

export const two =
  <T>(guard: Guard<T>, run: (first: T, second: T) => unknown): Ask =>
  ({ values: [first, second, ...more] }) =>
    more.length === 0 && guard(first) && guard(second) && run(first, second);

export const oneOrNone =
  <T>(guard: Guard<T>, run: (value?: T) => unknown): Ask =>
  press =>
    press.values.length === 0 ? run() : one(guard, run)(press);
