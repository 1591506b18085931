import { useEffect, useLayoutEffect } from 'preact/hooks';
import type { Guard } from '../../../src/shared/strict-read.ts';
import type { Desk, Room } from './desk/desk.ts';
import { sayToOthers } from './shared-state.ts';
import { shownValue } from './shown-value.ts';
import { useChanges } from './use-changes.ts';

/** What a room is to show as soon as it stands, asked for by somebody outside it. */
export function wanted<Value>(room: Room, isValue: Guard<Value>) {
  const name = `wanted in ${room}`;
  const value = shownValue<Value | null>(null);
  return Object.freeze({
    /** Brings the room up, in whichever window it stands. */
    want(desk: Pick<Desk, 'open'>, next: Value) {
      if (desk.open(room)) value.become(next);
      else sayToOthers(name, next);
    },
    use(show: (value: Value) => void) {
      useChanges(value.onChange);
      useLayoutEffect(() => {
        const now = value.now();
        if (now === null) return;
        value.become(null);
        show(now);
      });
      useEffect(() => {
        const others = new BroadcastChannel(name);
        others.onmessage = ({ data }) => {
          if (isValue(data)) value.become(data);
        };
        return () => others.close();
      }, []);
    },
  });
}
