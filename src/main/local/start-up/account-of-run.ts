import { isComputerPlatform } from '../account/service/answers/computer-answers.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';

/**
 * How this run reaches the account service. A development run is also told who plays Microsoft's
 * sign-in, for which its configuration has no setting; an installed program never looks.
 */
export function accountOfRun(
  { development, account }: Pick<LocalConfiguration, 'development' | 'account'>,
  environment: NodeJS.ProcessEnv,
) {
  if (!development) return { account };
  const { KELVORA_MICROSOFT_ORIGIN: loginOrigin, KELVORA_REGISTER_AS: platform } = environment;
  return {
    account: loginOrigin ? { ...account, doorM: { loginOrigin } } : account,
    /** As what the account service gets to know a system for which it has no word. */
    registerAs: isComputerPlatform(platform) ? platform : undefined,
  };
}
