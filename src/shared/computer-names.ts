import { text } from './strict-read.ts';

export const MOST_DEVICE_NAME = 64;
/** What the account calls a computer without a name of its own, whatever language its person speaks. */
export const PLAIN_NAMES = Object.freeze({ windows: 'Windows computer', macos: 'Mac' });
/** Shows nothing, or turns the direction of its neighbours. */
const UNSAFE = /[\p{Cc}\u061c\u200b-\u200f\u2028-\u202e\u2060-\u206f\ufeff]/u;

/** A name that the account takes for a computer. */
export function isAcceptableDeviceName(value: unknown): value is string {
  return text(MOST_DEVICE_NAME)(value) && value === value.trim() && !UNSAFE.test(value);
}

/** What was written, without anything that the account would refuse; it may still be too long. */
export function plainDeviceName(written: string): string {
  return written.replace(new RegExp(UNSAFE, 'gu'), ' ').replace(/\s+/g, ' ').trim();
}

/** The name for the account, made from what the operating system calls this computer. */
export function safeDeviceName(raw: unknown, fallback: string): string {
  const words = plainDeviceName((typeof raw === 'string' ? raw : '').slice(0, 512));
  let name = '';
  for (const character of words) {
    if (name.length + character.length > MOST_DEVICE_NAME) break;
    name += character;
  }
  name = name.trim();
  return isAcceptableDeviceName(name) ? name : fallback;
}
