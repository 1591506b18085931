import { isAbsolute, resolve } from 'node:path';
import { type Fields, type Guard, isPlainRecord, text } from '../../../shared/strict-read.ts';
import { LocalApplicationError } from './application-error.ts';

/** Answers the value in its form, or refuses the configuration by the setting's name. */
export function readSetting<T>(value: unknown, guard: Guard<T>, setting: string): T {
  if (!guard(value)) throw new LocalApplicationError('LOCAL_APP_CONFIG_INVALID', setting);
  return value;
}

/** A record with all the required members and none beside the known ones. */
export function readSettings<Required extends string, Optional extends string = never>(
  value: unknown,
  setting: string,
  required: readonly Required[],
  optional: readonly Optional[] = [],
): Fields & Readonly<Record<Required, unknown> & Partial<Record<Optional, unknown>>> {
  const settings = readSetting(value, isPlainRecord, setting);
  const known: readonly string[] = [...required, ...optional];
  const wrong =
    Object.keys(settings).find(name => !known.includes(name)) ??
    required.find(name => !Object.hasOwn(settings, name));
  if (wrong !== undefined) {
    throw new LocalApplicationError('LOCAL_APP_CONFIG_INVALID', `${setting}.${wrong}`);
  }
  return settings as ReturnType<typeof readSettings<Required, Optional>>;
}

const PRINTABLE = /^[ -~\u0080-\uffff]*$/;

export const shortText = (most = 300) => text(most, { pattern: PRINTABLE });

const isPathText = text(1024, { pattern: PRINTABLE });

const isPath: Guard<string> = (value): value is string => isPathText(value) && isAbsolute(value);

/** An absolute path in its normalised form. */
export function readPath(value: unknown, setting: string): string {
  return resolve(readSetting(value, isPath, setting));
}
