import { vi } from 'vitest';
import {
  type ManagedBrowserEvent,
  TOO_MANY_VIEWS,
  type ViewEvent,
} from '../../src/shared/contracts/managed-browser.ts';
import type { ManagedBrowserOptions } from '../../src/shared/contracts/page-bridge/managed-browser.ts';
import type { PageBridge } from '../../src/shared/contracts/page-bridge/page-bridge.ts';

// In the workspace's page no element has the keyboard focus.
vi.stubGlobal('document', { activeElement: null });

/** The pages from outside as the workspace's page asks for them; they say what the test makes them say. */
export function playedViews(most = 32) {
  const listeners = new Set<(event: ManagedBrowserEvent) => void>();
  /** By their ids; a parked one waits for the next window. */
  const live = new Map<string, ManagedBrowserOptions>();
  /** The ids of those with unsaved work, which the person keeps. */
  const unsaved = new Set<string>();
  const orders: string[] = [];
  const answers: Record<string, unknown> = {};

  function order(name: string, [of, ...values]: readonly unknown[]) {
    orders.push(name);
    const id = String(typeof of === 'object' && of !== null && 'id' in of ? of.id : of);
    if (name === 'create') {
      if (!live.has(id) && live.size === most) return { success: false, error: TOO_MANY_VIEWS };
      live.set(id, { ...(of as ManagedBrowserOptions), id });
    }
    if (name === 'destroy') live.delete(id);
    if (name === 'askToLeave') return { success: true, leaves: !unsaved.has(id) };
    return answers[`${name} ${values[0]}`] ?? answers[name] ?? { success: true };
  }
  const browser = new Proxy({} as PageBridge['managedBrowser'], {
    get: (_, name) =>
      name === 'onEvent'
        ? (hear: (event: ManagedBrowserEvent) => void) => {
            listeners.add(hear);
            return () => listeners.delete(hear);
          }
        : async (...values: readonly unknown[]) => order(String(name), values),
  });
  return {
    browser,
    unsaved,
    orders,
    /** What calls of this name answer, such as `navigate`, or with their second value behind it. */
    answers,
    live: () => [...live.values()].map(({ url = '' }) => url),
    tell(id: string, event: ViewEvent) {
      for (const hear of [...listeners]) hear({ ...event, id, generation: 1, timestamp: 0 });
    },
  };
}

/** A page has come to this address. */
export function arrived(url: string, title = ''): ViewEvent {
  return { type: 'navigated', url, title, canGoBack: false, canGoForward: false };
}
