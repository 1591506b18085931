/** What a listener may prevent; every listener is told all the same and can read what was decided. */
export interface Cancellable {
  preventDefault(): void;
  readonly defaultPrevented: boolean;
}

/** Names of events, each with the values that its listeners get. */
export type EventTable<Table> = { readonly [Name in keyof Table]: readonly unknown[] };

export interface Heard<Table extends EventTable<Table>> {
  /** Listeners are told in the order added; answers the removal. */
  on<Name extends keyof Table>(name: Name, listener: (...values: Table[Name]) => void): () => void;
  /** Takes every listener of the event away, whoever added it. */
  removeListeners(name: keyof Table): void;
}
