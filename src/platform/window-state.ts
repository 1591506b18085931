import type { Arguments, Host } from './host.ts';
import type { WindowState } from './protocol/records.ts';

type StateEvent =
  | 'show'
  | 'hide'
  | 'minimize'
  | 'restore'
  | 'maximize'
  | 'unmaximize'
  | 'enter-full-screen'
  | 'leave-full-screen'
  | 'focus'
  | 'blur'
  | 'move'
  | 'resize';

type WindowOrder = 'window.create' | 'window.do' | 'window.place' | 'window.set';

interface WindowStatePorts {
  readonly host: Pick<Host, 'call'>;
  readonly window: number;
  readonly first: WindowState;
  readonly tell: (event: StateEvent) => void;
}

/**
 * A window as its readers know it: what was ordered holds until the host has answered that order. All
 * else is as the host says, which is told to listeners in its own order.
 */
export function windowState({ host, window, first, tell }: WindowStatePorts) {
  let told: WindowState | null = null;
  /** What each order without an answer is to change, the oldest first. */
  const ordered = new Set<Partial<WindowState>>();
  let hasEnded = false;

  function changed(next: WindowState) {
    if (hasEnded) return;
    const before = told;
    told = next;
    if (before !== null) for (const event of changes(before, next)) tell(event);
  }

  return Object.freeze({
    now() {
      let state = told ?? first;
      for (const own of ordered) state = { ...state, ...own };
      return state;
    },
    changed,
    /** Rejects when the host could not do it. */
    async order<Op extends WindowOrder>(
      op: Op,
      args: Omit<Arguments<Op>, 'window'>,
      expected: Partial<WindowState> = {},
    ): Promise<void> {
      const own = { ...expected };
      ordered.add(own);
      let answer: WindowState | null = null;
      try {
        answer = await host.call(op, { window, ...args } as Arguments<Op>);
      } finally {
        ordered.delete(own);
        if (answer !== null) changed(answer);
      }
    },
    /** Nothing is told any more. */
    end() {
      hasEnded = true;
    },
  });
}

function changes(from: WindowState, to: WindowState): readonly StateEvent[] {
  const turned = (name: 'visible' | 'minimized' | 'maximized' | 'fullScreen' | 'focused') =>
    from[name] !== to[name];
  const [old, now] = [from.bounds, to.bounds];
  const told: (StateEvent | false)[] = [
    turned('visible') && (to.visible ? 'show' : 'hide'),
    turned('minimized') && (to.minimized ? 'minimize' : 'restore'),
    turned('maximized') && (to.maximized ? 'maximize' : 'unmaximize'),
    turned('fullScreen') && (to.fullScreen ? 'enter-full-screen' : 'leave-full-screen'),
    turned('focused') && (to.focused ? 'focus' : 'blur'),
    (old.x !== now.x || old.y !== now.y) && 'move',
    (old.width !== now.width || old.height !== now.height) && 'resize',
  ];
  return told.filter(name => name !== false);
}
