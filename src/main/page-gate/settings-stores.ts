import { readFileSync, renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { removeStaleTemporaryFiles, writeFileAtomic } from '../../shared/atomic-file.ts';
import { codeOf } from '../../shared/coded-error.ts';
import { guardedAsync, type Log } from '../../shared/guarded.ts';
import { serialQueue } from '../../shared/queues.ts';
import { steadyWrite } from '../../shared/steady-write.ts';
import { type Fields, isRecord, parseJson } from '../../shared/strict-read.ts';
import { LocalShellProfileError } from './shell-profile-error.ts';

type StoreName =
  | 'config'
  | 'shell-config'
  | 'filter-config'
  | 'user-partitions'
  | 'typed-pages'
  | 'scanner-config'
  | 'detached-window-bounds';

/** Kept for this run alone. */
const MEMORY_ONLY: readonly StoreName[] = ['detached-window-bounds'];
const DEVELOPER_TOOLS_KEY = 'allowDevTools';

export interface StoreOptions {
  /** `config` when absent. */
  readonly name?: StoreName | undefined;
  readonly defaults?: Fields | undefined;
}

/** Whoever opens the shell's store names these same defaults. */
export const SHELL_STORE: StoreOptions = Object.freeze({
  name: 'shell-config',
  defaults: Object.freeze({
    launchFullscreen: true,
    minimizeOnClose: true,
    adminPinHash: '',
    autoLockMinutes: 10,
    allowDevTools: false,
    autoStartOnBoot: false,
  }),
});

/** Values go in and out as copies: changing one that was read or set changes nothing here. */
interface SettingsStore {
  get(key: string, fallback?: unknown): unknown;
  set(key: string, value: unknown): void;
  set(values: Fields): void;
  has(key: string): boolean;
  delete(key: string): void;
  /** Back to the defaults. */
  clear(): void;
  /** All values. */
  readonly store: Fields;
  readonly size: number;
  /** "" when it has no file. */
  readonly path: string;
}

export type SettingsStores = ReturnType<typeof createSettingsStores>;

interface SettingsStorePorts {
  /** The profile folder. */
  readonly folder: string;
  /** Then no file can switch the developer tools on. */
  readonly packaged: boolean;
  readonly log: Log;
  readonly writeFile?: ((file: string, text: string) => Promise<void>) | undefined;
}

/** The small settings of everything that faces a page, in one file for each name. */
export function createSettingsStores(ports: SettingsStorePorts) {
  const { folder, packaged, log, writeFile = writeFileAtomic } = ports;
  const opened = new Map<StoreName, { readonly key: string; readonly store: SettingsStore }>();
  const writes = serialQueue();

  function openFile(name: StoreName, defaults: Fields): SettingsStore {
    const step = `the settings store ${name}`;
    const path = join(folder, `${name}.json`);
    const kept = readKept(path, () => log(`${step} was damaged and begins anew`));
    void writes.run(() =>
      guardedAsync(log, step, () => removeStaleTemporaryFiles(dirname(path), [basename(path)])),
    );
    let isWaiting = false;
    const store = storeOf({ ...defaults, ...kept }, defaults, path, () => {
      // The write that waits takes all values of its own moment.
      if (isWaiting) return;
      isWaiting = true;
      void guardedAsync(log, step, write);
    });
    const write = steadyWrite({
      queue: writes,
      write() {
        isWaiting = false;
        return writeFile(path, `${JSON.stringify(store.store)}\n`);
      },
    });
    return name === 'shell-config' && packaged ? withoutDeveloperTools(store) : store;
  }

  return Object.freeze({
    /**
     * The one store of this name, opened at its first use. It throws for options other than the first
     * ones, and when there is a file that the disk does not give.
     */
    open({ name = 'config', defaults = {} }: StoreOptions = {}) {
      const key = JSON.stringify(comparable(defaults));
      const known = opened.get(name);
      if (known?.key === key) return known.store;
      if (known) throw optionsDiffer(name);
      const store = MEMORY_ONLY.includes(name)
        ? storeOf(defaults, defaults, '', () => {})
        : openFile(name, defaults);
      opened.set(name, { key, store });
      return store;
    },
    /** Resolves when everything set until now is on disk, or was refused by it. */
    written: () => writes.run(() => {}),
  });
}

function storeOf(
  values: Fields,
  defaults: Fields,
  path: string,
  onChange: () => void,
): SettingsStore {
  const first = structuredClone(defaults);
  let held = new Map(Object.entries(structuredClone(values)));
  return Object.freeze({
    get: (key: string, fallback?: unknown) =>
      held.has(key) ? structuredClone(held.get(key)) : fallback,
    set(key: string | Fields, value?: unknown) {
      const given = typeof key === 'string' ? { [key]: value } : key;
      for (const [name, next] of Object.entries(structuredClone(given))) held.set(name, next);
      onChange();
    },
    has: (key: string) => held.has(key),
    delete(key: string) {
      if (held.delete(key)) onChange();
    },
    clear() {
      held = new Map(Object.entries(structuredClone(first)));
      onChange();
    },
    get store() {
      return structuredClone(Object.fromEntries(held));
    },
    get size() {
      return held.size;
    },
    path,
  });
}

function withoutDeveloperTools(store: SettingsStore): SettingsStore {
  return Object.freeze({
    ...store,
    get: (key: string, fallback?: unknown) =>
      key === DEVELOPER_TOOLS_KEY ? false : store.get(key, fallback),
    get store() {
      return { ...store.store, [DEVELOPER_TOOLS_KEY]: false };
    },
    get size() {
      return store.size;
    },
  });
}

/** What no program can have written is moved aside, so that it can still be looked at. */
function readKept(path: string, onDamaged: () => void): Fields {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    if (codeOf(error, null) === 'ENOENT') return {};
    throw error;
  }
  const kept = parseJson(text);
  if (isRecord(kept)) return kept;
  renameSync(path, `${path}.damaged`);
  onDamaged();
  return {};
}

/** The same for equal options, however their keys are ordered. */
function comparable(value: unknown, met = new Set<object>()): unknown {
  if (['function', 'symbol', 'bigint'].includes(typeof value)) {
    throw optionsDiffer('options that cannot be compared');
  }
  if (typeof value !== 'object' || value === null) return value;
  if (met.has(value)) throw optionsDiffer('circular options');
  met.add(value);
  if (Array.isArray(value)) return value.map(item => comparable(item, met));
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.fromEntries(members.map(([key, member]) => [key, comparable(member, met)]));
}

function optionsDiffer(what: string): LocalShellProfileError {
  return new LocalShellProfileError('LOCAL_STORE_OPTIONS_DIFFER', `the settings stores: ${what}`);
}
