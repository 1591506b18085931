/*
 * Passes the platform's fork on unchanged.
 */
import { programs } from '../../../platform/programs.ts';

/**
 * Read once at load; calls run without `programs` as `this`.
 */
export const startNodeScriptHost = programs.fork;
