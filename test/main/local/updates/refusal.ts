import { isLocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';

/** How something was refused, such as `MANIFEST_INVALID releases.0.version`; empty where it was taken. */
export function refusalOf(run: () => unknown): string {
  try {
    run();
    return '';
  } catch (error) {
    return refusalIn(error);
  }
}

export function refusalIn(error: unknown): string {
  if (!isLocalUpdateError(error)) throw error;
  const code = error.code.replace('LOCAL_UPDATE_', '');
  return error.detail === null ? code : `${code} ${error.detail}`;
}
