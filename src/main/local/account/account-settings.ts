import { isServiceOrigin } from '../../../shared/service-origin.ts';
import { text } from '../../../shared/strict-read.ts';

/** Where and how people sign in, checked once at the start. */
export interface AccountSettings {
  readonly serviceOrigin: string;
}

/** Names the refused setting, never its value. */
export class AccountSettingsError extends Error {
  readonly code = 'ACCOUNT_SETTING_INVALID';
  readonly setting: string;

  constructor(setting: string) {
    super(`The Vimra account setting "${setting}" is missing or not in the expected form.`);
    this.name = 'AccountSettingsError';
    this.setting = setting;
  }
}

export function resolveAccountSettings(
  { serviceOrigin }: { readonly serviceOrigin: string },
  { allowLoopbackHttp }: { readonly allowLoopbackHttp: boolean },
): AccountSettings {
  if (!isAddress(serviceOrigin) || !isServiceOrigin(serviceOrigin, allowLoopbackHttp)) {
    throw new AccountSettingsError('serviceOrigin');
  }
  return Object.freeze({ serviceOrigin });
}

const isAddress = text(300);
