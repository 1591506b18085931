/** Adds a listener and answers what removes it again. */
export type PageEvent<Value = void> = (hear: (value: Value) => void) => () => void;
