import { expect, it } from 'vitest';
import {
  externalAddressKind,
  localOpenExternalDecision,
} from '../../../src/main/outside-links/outside-address.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';

const LONGEST = `https://example.org/${'a'.repeat(4076)}`;

it.each([
  [LONGEST, 'outside-web'],
  [`${LONGEST}a`, 'refuse'],
  ['', 'refuse'],
  [' https://example.org/', 'refuse'],
  ['example.org', 'refuse'],
  ['http://example.org/', 'refuse'],
  ['ms-word:ofe|u|https://example.org/a.docx', 'refuse'],
  ['https://dana@example.org/', 'refuse'],
  ['mailto:', 'mail-or-phone'],
  ['TEL:123', 'refuse'],
  [`${LOCAL_ORIGIN}/desktop`, 'own-page'],
  [`${LOCAL_ORIGIN}:8443/`, 'refuse'],
  [`https://${LOCAL_HOST}./`, 'refuse'],
  ['https://printer.local/', 'refuse'],
  ['https://0x7f.1/', 'refuse'],
  ['https://[2606:4700::1111]/', 'refuse'],
])('%.40s: %s', (address, decision) => {
  expect(localOpenExternalDecision(address)).toBe(decision);
});

it.each([
  ['mailto:dana@example.org?subject=%D7%A9%0', 'email'],
  ['tel:+972-3-123', 'phone'],
  [`tel:${'1'.repeat(2044)}`, 'phone'],
  [`tel:${'1'.repeat(2045)}`, null],
  ['MAILTO:dana@example.org', null],
  ['mailto:dana@example.org ', null],
  ['mailto:a%0aBcc:b', null],
  ['mailto:a\u202eb', null],
  ['mailto:a%E2%80%aeb', null],
  ['tel:1\u00852', null],
  ['tel:1%C2%852', null],
  ['https://example.org/', null],
  [undefined, null],
])('a mail or phone address, or none: %.40s is %s', (address, kind) => {
  expect(externalAddressKind(address)).toBe(kind);
});
