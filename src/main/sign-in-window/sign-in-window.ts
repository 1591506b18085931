import type { Window } from '../../platform/windows.ts';

/** The one window above the workspace in which the person signs in to an outside service. */
export interface SignInWindows {
  /** False: one is open already and comes forward, or the address begins no sign-in. */
  openSignInWindow(request: SignInRequest): boolean;
}

export interface SignInRequest {
  readonly parent: Window;
  readonly startUrl: string;
  /** The workspace's own address, to which the sign-in comes back. */
  readonly appUrl: string;
  /** Told once, after the window has gone. */
  readonly onFinish: (finalUrl: string) => void;
}
