import { BUILD_VALUES } from '../../shared/build-values.ts';
import { LOCAL_HOST } from '../../shared/contracts/local-constants.ts';

/** Where the workspace's own work takes place: neither strictness nor their words keep them away. */
export const DEFAULT_WHITELIST: readonly string[] = Object.freeze([
  LOCAL_HOST,
  ...BUILD_VALUES.ownDomains,

  // Signing in with Microsoft
  'login.microsoftonline.com',
  'login.microsoft.com',
  'login.live.com',
  'login.windows.net',
  'msauth.net',
  'msftauth.net',
  'msauthimages.net',

  // Microsoft 365 and Teams
  'teams.microsoft.com',
  'sharepoint.com',
  'onedrive.com',
  '1drv.ms',
  'office.com',
  'office365.com',
  'outlook.com',
  'outlook.live.com',
  'outlook.office.com',
  'microsoft365.com',
  'live.com',
  'microsoft.com',
  'microsoftonline.com',
  'graph.microsoft.com',
  'office.net',
  'windows.net',
  'msocdn.com',
  'skype.com',

  // Google
  'google.com',
  'google.co.il',
  'googleapis.com',
  'gstatic.com',

  // Where sites keep their scripts and styles
  'cdn.jsdelivr.net',
  'cdnjs.cloudflare.com',
  'unpkg.com',

  // Law, authorities and signatures
  'nevo.co.il',
  'takdin.co.il',
  'psakdin.co.il',
  'posta.co.il',
  'law.co.il',
  'court.gov.il',
  'btl.gov.il',
  'docusign.com',

  // Bookkeeping
  'icount.co.il',

  // Talking to each other
  'web.whatsapp.com',
  'wa.me',
  '3cx.com',
  'zoom.us',
]);

export const DEFAULT_BLACKLIST: readonly string[] = Object.freeze([
  // Adult
  'pornhub.com',
  'xvideos.com',
  'xnxx.com',
  'xhamster.com',
  'redtube.com',
  'youporn.com',
  'chaturbate.com',
  'onlyfans.com',
  'spankbang.com',
  'brazzers.com',

  // Gambling
  'bet365.com',
  '888casino.com',
  'pokerstars.com',
  'williamhill.com',
  'betway.com',
  '1xbet.com',
  'bwin.com',
  'unibet.com',

  // Controlled substances
  'leafly.com',
  'weedmaps.com',
  'hightimes.com',
  'eaze.com',

  // Piracy
  'thepiratebay.org',
  '1337x.to',
  'torrentgalaxy.to',
  'fmovies.to',
  'sdarot.tv',
  'getintopc.com',
]);

export const DEFAULT_PAYMENT_PROVIDER_DOMAINS: readonly string[] = Object.freeze([
  'stripe.com',
  'paypal.com',
  'pay.google.com',
  'adyen.com',
  'worldpay.com',
  'payoneer.com',
  'authorize.net',
  'checkout.com',
  'tranzila.com',
  'pelecard.biz',
  'meshulam.co.il',
  'cardcom.solutions',
  'icount.co.il',
]);

/** Google's own pages, under every country's domain: google.fr, google.co.il and google.com.br. */
export const GOOGLE_SITE = /(?:^|\.)google\.(?:[a-z]{2,3}|com?\.[a-z]{2})\.?$/i;
