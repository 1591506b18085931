import type { SealedFailure } from '../vault/sealed-envelope.ts';

/** Why a connection's file cannot be used. */
export type ConnectionFileFailure = Exclude<SealedFailure, 'absent'>;
