/**
 * Hosts of outside services to which the workspace gives more than to any other site. A `HOSTS` list
 * means just these; `DOMAINS` all below them too.
 */

/** Where Microsoft lets people sign in: worldwide, three clouds of their own, and personal accounts. */
export const MICROSOFT_SIGN_IN_HOSTS: readonly string[] = Object.freeze([
  'login.microsoftonline.com',
  'login.microsoft.com',
  'login.windows.net',
  'login.microsoftonline.us',
  'login.partner.microsoftonline.cn',
  'login.microsoftonline.de',
  'login.live.com',
  'account.live.com',
]);

/** Security information, older account management, and a new password. */
export const MICROSOFT_ACCOUNT_SETUP_HOSTS: readonly string[] = Object.freeze([
  'mysignins.microsoft.com',
  'account.activedirectory.windowsazure.com',
  'passwordreset.microsoftonline.com',
]);

/** Shown above the workspace: signing in, and what its pages are made of. */
export const OAUTH_DOMAINS: readonly string[] = Object.freeze([
  'login.microsoftonline.com',
  'login.live.com',
  'login.microsoft.com',
  'aadcdn.msauth.net',
]);

export const SHAREPOINT_DOMAIN = 'sharepoint.com';
export const OFFICE_DOMAIN = 'office.com';

/** Opened with the person's Microsoft sign-in. */
export const MICROSOFT_DOMAINS: readonly string[] = Object.freeze([
  'teams.microsoft.com',
  SHAREPOINT_DOMAIN,
  'onedrive.com',
  'onedrive.live.com',
  OFFICE_DOMAIN,
  'office365.com',
  'outlook.office.com',
  'outlook.live.com',
  'microsoft365.com',
  'live.com',
]);

/** Whose cookies tell that the person has signed in. */
export const MICROSOFT_COOKIE_DOMAINS: readonly string[] = Object.freeze([
  'login.microsoftonline.com',
  'login.live.com',
  'login.microsoft.com',
  SHAREPOINT_DOMAIN,
]);

/** Of the commercial cloud, then of China, Germany, the US government and its military. */
export const SHAREPOINT_DOMAINS: readonly string[] = Object.freeze([
  SHAREPOINT_DOMAIN,
  'sharepoint.cn',
  'sharepoint.de',
  'sharepoint.us',
  'sharepoint-mil.us',
]);

export const OFFICE_WEB_APPS_DOMAIN = 'officeapps.live.com';
export const WORD_CLOUD_HOST = 'word.cloud.microsoft';

/** Whose documents the computer's Office programs may be started with. */
export const OFFICE_DOCUMENT_DOMAINS: readonly string[] = Object.freeze([
  ...SHAREPOINT_DOMAINS,
  'onedrive.com',
  '1drv.ms',
  OFFICE_DOMAIN,
  'office365.com',
  OFFICE_WEB_APPS_DOMAIN,
  'msocdn.com',
]);

export const TEAMS_WEB_HOST = 'teams.microsoft.com';
export const WHATSAPP_WEB_HOST = 'web.whatsapp.com';

const MEETING_DOMAINS = [
  TEAMS_WEB_HOST,
  'zoom.us',
  'outlook.office.com',
  'outlook.live.com',
  'www.office.com',
  'www.microsoft365.com',
];

/** Whose pages may ask for camera, microphone and screen. */
export const MEDIA_PERMISSION_DOMAINS: readonly string[] = Object.freeze([
  ...MEETING_DOMAINS,
  WHATSAPP_WEB_HOST,
]);

/** Whose pages may then ask for a screen: none that is not on the list above too. */
export const SCREEN_SHARING_DOMAINS: readonly string[] = Object.freeze([
  ...MEETING_DOMAINS,
  'meet.google.com',
]);
