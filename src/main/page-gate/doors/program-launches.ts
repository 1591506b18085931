import type { Outside } from '../../../platform/outside.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { PageGate } from '../page-gate.ts';

const LOCAL_PROGRAM_LAUNCH_REFUSED = 'LOCAL_PROGRAM_LAUNCH_REFUSED';

interface LaunchPorts {
  readonly gate: Pick<PageGate, 'pageProgramLaunchRefused'>;
  readonly log?: Log | undefined;
}

/** Starts the Office program of an address such as `ms-word:ofe|u|https://…`. */
export interface OfficeLauncher {
  launchOfficeUri(address: string, options?: { readonly timeoutMs?: number }): OfficeLaunch;
  /** Answers whether a hand-over was started; `onFailed` hears of one that no program took. */
  launchOfficeUriFireAndForget(address: string, onFailed?: () => void): boolean;
}

type OfficeLaunch =
  | { readonly accepted: false; readonly reason: string }
  /** The completion rejects when the hand-over failed. */
  | { readonly accepted: true; readonly completion: Promise<void> };

/**
 * Other programs as everything that faces a page starts them. What a page asked for starts none
 * while the workspace closes, is covered, or waits for a PIN; each refusal has the form of a failure.
 */
export function createPageOutside({
  outside,
  ...ports
}: LaunchPorts & { readonly outside: Outside }): Outside {
  const refuses = launchRefusal(ports);
  return Object.freeze({
    openAddress(url: string) {
      if (!refuses('openExternal')) return outside.openAddress(url);
      const refusal = Promise.reject(new Error(LOCAL_PROGRAM_LAUNCH_REFUSED));
      // Whoever does not wait for the answer must not fail by it.
      refusal.catch(() => {});
      return refusal;
    },
    openFile: async (path: string) =>
      refuses('openPath') ? LOCAL_PROGRAM_LAUNCH_REFUSED : outside.openFile(path),
    async showInFolder(path: string) {
      if (!refuses('showItemInFolder')) await outside.showInFolder(path);
    },
  });
}

export function gatedOfficeLaunchers({
  launcher,
  ...ports
}: LaunchPorts & { readonly launcher: OfficeLauncher }): OfficeLauncher {
  const refuses = launchRefusal(ports);
  return Object.freeze<OfficeLauncher>({
    launchOfficeUri: (...asked) =>
      refuses('office address')
        ? { accepted: false, reason: 'workspace-covered-or-locked' }
        : launcher.launchOfficeUri(...asked),
    launchOfficeUriFireAndForget: (...asked) =>
      !refuses('office address') && launcher.launchOfficeUriFireAndForget(...asked),
  });
}

function launchRefusal({ gate, log = console.error }: LaunchPorts) {
  return (what: string): boolean => {
    if (!gate.pageProgramLaunchRefused()) return false;
    log(`local-shell ${what} refused: ${LOCAL_PROGRAM_LAUNCH_REFUSED}`);
    return true;
  };
}
