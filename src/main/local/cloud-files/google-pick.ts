import { refusedBecause } from '../../../shared/coded-error.ts';
import { fieldsOf } from '../../../shared/strict-read.ts';
import type { AskedValues } from '../account/browser/authorization-address.ts';
import { openLoopbackReturn } from '../account/browser/loopback-return.ts';
import type { OpenReturn } from '../connections/browser/browser-round.ts';
import {
  connectInBrowser,
  type StepOptions,
  type StepResult,
} from '../connections/browser/connect-in-browser.ts';
import { googleDoor } from '../connections/browser/google-door.ts';
import type { BroughtConnection } from '../connections/held-connections.ts';
import type { StoredAccount } from '../connections/stored/stored-account.ts';
import { DRIVES, exchangeRefusal, withoutMarks } from './drives.ts';
import {
  driveScopeVerdict,
  isGooglePickedFileId,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_SCOPES,
} from './files-channel-protocol.ts';
import type { GoogleDriveSettings } from './files-provider-settings.ts';

interface GooglePickOptions extends StepOptions {
  /** The page shows files of these types alone; of every type where there is none. */
  readonly mimeTypes: readonly string[];
}

interface PickedFiles {
  readonly pickedFileIds: readonly string[];
  /** How many more were picked: which ones is not kept. */
  readonly pickedFileIdsOverLimit: number;
}

/** Has the person pick files at Google, which connects their Google Drive for these files alone. */
export async function runGooglePick(
  settings: GoogleDriveSettings,
  { mimeTypes, ...options }: GooglePickOptions,
): Promise<StepResult<BroughtConnection<StoredAccount> & PickedFiles>> {
  const grantedScopes = LOCAL_FILES_SCOPES.google.steps.picked;
  let picked = NONE_PICKED;

  const result = await connectInBrowser(
    DRIVES,
    {
      provider: 'google',
      codeOf: exchangeRefusal,
      door: {
        ...googleDoor(settings),
        address: values => googlePickerAddress(settings, { ...values, mimeTypes }),
        openReturn: openPickerReturn,
        refuseReturn(also) {
          const read = readPickedFileIds(also[PICKED_FILE_IDS_PARAMETER] ?? '');
          if (read === null) return 'picked-ids-refused';
          picked = read;
          return null;
        },
      },
      async judge(tokens, { readProfile }) {
        const verdict = driveScopeVerdict(tokens.scope);
        if (verdict === 'missing')
          return refusedBecause('LOCAL_FILES_SCOPES_MISSING', 'files-scopes-missing');
        if (verdict === 'wider')
          return refusedBecause('LOCAL_FILES_FAILED', 'scope-not-drive-file');
        if (tokens.refreshToken === null)
          return refusedBecause('LOCAL_FILES_FAILED', 'no-refresh-token');

        const about = await readProfile(settings.aboutUrl, tokens.accessToken);
        if (about === 'unavailable')
          return refusedBecause('LOCAL_FILES_PROVIDER_UNAVAILABLE', 'about-refused');
        const { permissionId, emailAddress, displayName } = fieldsOf(about?.user);
        if (typeof permissionId !== 'string')
          return refusedBecause('LOCAL_FILES_FAILED', 'about-refused');
        return {
          accountId: permissionId,
          directoryId: null,
          grantedScopes,
          addresses: [emailAddress],
          names: [withoutMarks(displayName)],
          otherwise: refusedBecause('LOCAL_FILES_FAILED', 'about-refused'),
        };
      },
    },
    options,
  );
  if (!result.ok) return result;
  const { length: count } = picked.pickedFileIds;
  return { ok: true, value: { ...result.value, ...picked, count } };
}

const NONE_PICKED: PickedFiles = Object.freeze({ pickedFileIds: [], pickedFileIdsOverLimit: 0 });

/** The page on which the person signs in, lets the workspace in and picks the files. */
export function googlePickerAddress(
  { authorizeUrl, clientId }: Pick<GoogleDriveSettings, 'authorizeUrl' | 'clientId'>,
  {
    redirectUri,
    state,
    codeChallenge,
    mimeTypes,
  }: Omit<AskedValues, 'nonce'> & Pick<GooglePickOptions, 'mimeTypes'>,
): string {
  const query = new URLSearchParams({
    client_id: clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: LOCAL_FILES_SCOPES.google.steps.picked.join(' '),
    code_challenge: codeChallenge,
    code_challenge_method: 'S256',
    state,
    prompt: 'consent',
    access_type: 'offline',
    trigger_onepick: 'true',
    allow_multiple: 'true',
    ...(mimeTypes.length > 0 && { mimetypes: mimeTypes.join(',') }),
  });
  return `${authorizeUrl}?${query}`;
}

/** All or nothing: null where one of them is no file's id. */
function readPickedFileIds(text: string): PickedFiles | null {
  const ids = text === '' ? [] : text.split(',');
  if (!ids.every(isGooglePickedFileId)) return null;
  const { pickedFileIdsMax, pickedFileIdsOverLimitMax } = LOCAL_FILES_LIMITS;
  const distinct = [...new Set(ids)];
  const over = Math.max(0, distinct.length - pickedFileIdsMax);
  return Object.freeze({
    pickedFileIds: Object.freeze(distinct.slice(0, pickedFileIdsMax)),
    pickedFileIdsOverLimit: Math.min(over, pickedFileIdsOverLimitMax),
  });
}

/** In the return's address, the ids of the picked files, with commas between them. */
const PICKED_FILE_IDS_PARAMETER = 'picked_file_ids';
const MOST_TARGET_CHARS = 65_536;

/** Waits for the return from the page on which files are picked, which brings their ids along. */
const openPickerReturn: OpenReturn = (wait, clock) =>
  openLoopbackReturn(
    { ...wait, alsoRead: [PICKED_FILE_IDS_PARAMETER], maxTargetChars: MOST_TARGET_CHARS },
    clock,
  );
