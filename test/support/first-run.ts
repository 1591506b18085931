import type { LocalApplication } from '../../src/main/local/application/local-application.ts';
import type { LocalWindowView } from '../../src/shared/contracts/local-window-contract.ts';

export const PIN = '481516';

interface Run {
  readonly application: LocalApplication;
  /** Waits until the windows would show this card; null is the open workspace. */
  shows(screen: LocalWindowView['screen'] | null): Promise<unknown>;
}

/** Passes the cards before the first sign-in; answers the recovery key that was shown. */
export async function upToSignIn({ application, shows }: Run): Promise<string> {
  await shows('recovery-key');
  const recoveryKey = application.current().recoveryKey ?? '';
  await application.acknowledgeRecoveryKey();
  await shows('documents');
  await application.acceptDocuments({ adult: true, accepted: true });
  await shows('first-run');
  return recoveryKey;
}

/** From the first card to the open workspace; answers the recovery key that was shown. */
export async function firstRun(run: Run): Promise<string> {
  const { application, shows } = run;
  const recoveryKey = await upToSignIn(run);
  await application.signIn('google');
  await shows('confirm-account');
  await application.confirmAccount();
  await shows('pin-setup');
  await application.setPin(PIN);
  await shows(null);
  return recoveryKey;
}
