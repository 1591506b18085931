import { basename, dirname } from 'node:path';
import {
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../../shared/atomic-file.ts';
import type { Log } from '../../../shared/guarded.ts';
import { type InterfaceLanguage, isInterfaceLanguage } from '../../../shared/interface-language.ts';
import { IDLE_LOCK_MINUTES_CHOICES } from '../../../shared/settings.ts';
import { steadyWrite } from '../../../shared/steady-write.ts';
import {
  between,
  fieldsOf,
  type Guard,
  isBoolean,
  nullable,
  oneOf,
  parseJson,
  readMembers,
  text,
} from '../../../shared/strict-read.ts';
import { type Clock, systemClock, wait } from '../../../shared/timers.ts';
import { MAX_SCALE, MIN_SCALE, shownZoom } from '../../utils/zoom-range.ts';

/** Another program, such as a virus scanner, seldom keeps a small file for longer. */
const SECOND_READ_MS = 100;
const ZOOM = { factor: between(MIN_SCALE, MAX_SCALE), magnification: between(1, 5) };
const isIdleLockMinutes = oneOf(IDLE_LOCK_MINUTES_CHOICES);
const isBuildName = text(96, { pattern: /^[A-Za-z0-9][A-Za-z0-9.+_-]*$/ });
const isYes = oneOf([true]);

export type LocalShellSettings = Awaited<ReturnType<typeof openLocalShellSettings>>;

/**
 * The person's few choices about the shell itself. Nothing here ever fails towards its caller: what
 * the disk refuses holds all the same, and is written as soon as it can be.
 */
export async function openLocalShellSettings(options: {
  readonly file: string;
  /** The answer of `pageLanguage` before anybody chose one. */
  readonly fallbackLanguage: InterfaceLanguage;
  readonly log?: Log | undefined;
  readonly writeFile?: ((file: string, text: string) => Promise<void>) | undefined;
  readonly clock?: Clock | undefined;
}) {
  const { file, fallbackLanguage, log = () => {}, writeFile = writeFileAtomic, clock } = options;
  const tell = (line: string) => log(`local-shell-settings: ${line}`);
  await removeStaleTemporaryFiles(dirname(file), [basename(file)]).catch(() =>
    tell('LOCAL_SHELL_SETTINGS_LEFTOVERS_KEPT'),
  );
  /** Null while the file stands there and cannot be read: nothing may be written over it. */
  let found = await readNow()
    .catch(() => wait(systemClock, SECOND_READ_MS).then(readNow))
    .catch(() => null);
  if (found === null) tell('LOCAL_SHELL_SETTINGS_NOT_READ');
  let changed: Partial<Values> = {};
  let values = found ?? readValues('');
  const write = steadyWrite({
    clock,
    async write() {
      if (found === null) {
        found = await readNow();
        values = { ...found, ...changed };
      }
      await writeFile(file, `${JSON.stringify(values)}\n`);
    },
  });

  async function readNow(): Promise<Values> {
    return readValues((await readOptional(file)) ?? '');
  }

  /** The new value holds at once; each write takes the values of its own moment. */
  function keep(change: Partial<Values>): Promise<void> {
    changed = { ...changed, ...change };
    values = { ...values, ...change };
    return write().catch(() => tell('LOCAL_SHELL_SETTINGS_NOT_WRITTEN'));
  }

  const refuse = (name: string) => tell(`LOCAL_SHELL_SETTING_REFUSED (${name})`);

  /** Takes what passes the guard and logs anything else by its name alone. */
  const recorder =
    <T>(name: string, guard: Guard<T>, record: (value: T) => Promise<void> | undefined) =>
    async (value: unknown): Promise<void> => {
      if (guard(value)) await record(value);
      else refuse(name);
    };

  return Object.freeze({
    shellLanguage: () => values.language ?? null,
    workspaceLanguage: () => values.workspaceLanguage ?? null,
    pageLanguage: () => values.workspaceLanguage ?? values.language ?? fallbackLanguage,
    keptZoom: () => values.zoom ?? null,
    idleLockMinutes: () => values.idleLockMinutes ?? null,
    closeNoticeSaid: () => values.closeNoticeSaid === true,
    startedBuild: () => values.startedBuild ?? null,
    openAtLogin: () => values.openAtLogin === true,

    // Chosen last, it holds for the workspace's pages too.
    recordShellLanguage: recorder('language', isInterfaceLanguage, language =>
      keep({ language, workspaceLanguage: undefined }),
    ),
    recordWorkspaceLanguage: recorder('workspace language', isInterfaceLanguage, language =>
      keep({ workspaceLanguage: language, language }),
    ),
    async recordZoom(wanted: unknown, magnification: unknown): Promise<void> {
      const factor = shownZoom(wanted);
      if (factor === null) refuse('zoom factor');
      else if (!ZOOM.magnification(magnification)) refuse('magnification');
      else await keep({ zoom: { factor, magnification } });
    },
    recordIdleLockMinutes: recorder('idle lock', nullable(isIdleLockMinutes), minutes =>
      keep({ idleLockMinutes: minutes ?? undefined }),
    ),
    async recordCloseNoticeSaid(): Promise<void> {
      if (!values.closeNoticeSaid) await keep({ closeNoticeSaid: true });
    },
    recordStartedBuild: recorder('started build', isBuildName, startedBuild =>
      found && startedBuild === values.startedBuild ? undefined : keep({ startedBuild }),
    ),
    recordOpenAtLogin: recorder('open at login', isBoolean, on =>
      found && on === (values.openAtLogin === true)
        ? undefined
        : keep({ openAtLogin: on || undefined }),
    ),
  });
}

type Values = Readonly<ReturnType<typeof readValues>>;

/**
 * What the file holds, in this order; a member at its default does not stand there. Each is judged
 * alone, so that one damaged value costs no other.
 */
function readValues(json: string | Uint8Array) {
  const given = fieldsOf(parseJson(json));
  const read = <T>(name: string, guard: Guard<T>) => {
    const value = given[name];
    return guard(value) ? value : undefined;
  };
  return {
    language: read('language', isInterfaceLanguage),
    workspaceLanguage: read('workspaceLanguage', isInterfaceLanguage),
    zoom: readMembers(given.zoom, ZOOM) ?? undefined,
    idleLockMinutes: read('idleLockMinutes', isIdleLockMinutes),
    closeNoticeSaid: read('closeNoticeSaid', isYes),
    startedBuild: read('startedBuild', isBuildName),
    openAtLogin: read('openAtLogin', isYes),
  };
}
