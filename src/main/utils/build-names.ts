import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../shared/identity.ts';

/** What the build settles for everything that faces a page: no variable of the computer changes it. */
const FIXED = Object.freeze({
  /** Every test of who calls compares the caller with it. */
  APP_URL: LOCAL_ORIGIN,
  /** Names what belongs to this edition alone, such as its staging folder for downloads. */
  TENANT_SLUG: LOCAL_APPLICATION_IDENTITY.slug,
  /** What the person reads. */
  DESKTOP_APP_NAME: LOCAL_APPLICATION_IDENTITY.productName,
  /** Where the maker of the scanning program offers it. */
  SCANNING_PROGRAM_PAGE: 'https://www.naps2.com/download',
  /** Off for good: a page embeds others as managed views only. */
  TOVREL_ALLOW_LEGACY_WEBVIEW: '',
});

export function localBuildTimeValue(name: keyof typeof FIXED): string {
  return FIXED[name];
}
