/*
 * Builds sign-in records for tests: a complete signed-in account whose fields a test can override
 * one by one.
 */
import type { AccountRecord } from '../../../../src/main/local/account/stored/sign-in-record.ts';

/** A renewal handle by its number, in the service's form. */
export function handle(number: number): string {
  // Padding keeps the length fixed: handle(1) is ren_ followed by 42 zeros and a 1.
  return `ren_${String(number).padStart(43, '0')}`;
}

export function accountRecord(change: Partial<AccountRecord> = {}): AccountRecord {
  return {
    accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
    deviceId: '7f0d2b1e-52a4-4b0e-8a55-1c9f3f0b7d22',
    issuer: 'https://account.example.org',
    signupCompletedVia: 'platform-email',
    signedInAtMs: Date.UTC(2026, 0, 1),
    renewalHandle: handle(1),
    presenting: false,
    presentingSinceMs: null,
    renewalRepeatSeconds: 60,
    signOutPending: false,
    deletionDueAt: null,
    chainStartFresh: false,
    chainStartProvisional: false,
    ...change,
  };
}
