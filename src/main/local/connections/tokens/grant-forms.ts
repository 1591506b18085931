import { text } from '../../../../shared/strict-read.ts';

/** A bearer token, fit for a request's header. */
export const isAccessToken = text(16_384, { least: 16, pattern: /^[\w.~+/-]+=*$/ });

/** Printable, and without what a JSON text would have to escape. */
export const isRefreshToken = text(16_384, { least: 16, pattern: /^[!#-[\]-~]+$/ });

/** A scope as a provider wrote it, also one that nobody asked for. */
export const isHeldScope = text(256, { pattern: /^[!-~]+$/ });
