import { type ListenerList, listenerList } from '../shared/listeners.ts';

/** What a listener may prevent; every listener is told all the same and can read what was decided. */
export interface Cancellable {
  preventDefault(): void;
  readonly defaultPrevented: boolean;
}

/** Names of events, each with the values that its listeners get. */
type EventTable<Table> = { readonly [Name in keyof Table]: readonly unknown[] };

export interface Heard<Table extends EventTable<Table>> {
  /** Listeners are told in the order added; answers the removal. */
  on<Name extends keyof Table>(name: Name, listener: (...values: Table[Name]) => void): () => void;
}

export interface Emitter<Table extends EventTable<Table>> extends Heard<Table> {
  tell<Name extends keyof Table>(name: Name, ...values: Table[Name]): void;
  listeners(name: keyof Table): number;
}

/** A listener that throws changes nothing for the others; the fault is told on the error output. */
export function emitter<Table extends EventTable<Table>>(): Emitter<Table> {
  // Without a prototype: pages give the names of their channels.
  const lists: { [Name in keyof Table]?: ListenerList<Table[Name]> } = Object.create(null);
  return Object.freeze({
    on<Name extends keyof Table>(name: Name, listener: (...values: Table[Name]) => void) {
      const list = lists[name] ?? listenerList<Table[Name]>(tellFault);
      lists[name] = list;
      return list.add(listener);
    },
    tell: <Name extends keyof Table>(name: Name, ...values: Table[Name]) =>
      lists[name]?.tell(...values),
    listeners: (name: keyof Table) => lists[name]?.size ?? 0,
  });
}

/** The part of an emitter that its object shows to everybody. */
export function heard<Table extends EventTable<Table>>(events: Emitter<Table>): Heard<Table> {
  return { on: events.on };
}

export function cancellable<Facts extends object = object>(facts?: Facts): Cancellable & Facts {
  let prevented = false;
  const event: Cancellable = {
    preventDefault() {
      prevented = true;
    },
    get defaultPrevented() {
      return prevented;
    },
  };
  return Object.freeze(
    Object.defineProperties({ ...facts }, Object.getOwnPropertyDescriptors(event)),
  ) as Cancellable & Facts;
}

/** A fault in the program's own code: its stack tells where, and holds no value from outside. */
function tellFault(error: unknown) {
  console.error('A desktop listener failed.', error);
}
