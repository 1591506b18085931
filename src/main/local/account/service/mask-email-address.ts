import { text } from '../../../../shared/strict-read.ts';

/** "no•••@example.org": enough to know one's own address by, and too little for anybody else. */
export function maskEmailAddress(email: unknown): string | null {
  if (!isAddressText(email) || UNSEEN.test(email)) return null;
  const at = email.lastIndexOf('@');
  const name = [...email.slice(0, at)];
  const domain = email.slice(at + 1).toLowerCase();
  if (at < 1 || domain === '' || name.length > 64 || domain.length > 255) return null;
  if (domain.startsWith('.') || domain.endsWith('.')) return null;
  return `${name.slice(0, name.length > 3 ? 2 : 1).join('')}•••@${domain}`;
}

const isAddressText = text(320, { least: 3 });

/** Spaces, controls and whatever else shows nothing or turns the direction of its neighbours. */
const UNSEEN =
  /[\p{Cc} \u00a0\u061c\u1680\u180e\u2000-\u200f\u2028-\u202f\u205f-\u206f\u3000\ufeff]/u;
