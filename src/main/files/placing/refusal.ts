import type { SaveToComputerFailure } from '../../../shared/contracts/save-to-computer.ts';

/** Why a file was not saved: a code for the page, and fixed words for the log. */
export interface PlacementRefusal {
  readonly ok: false;
  readonly code: SaveToComputerFailure;
  readonly reason: string;
}

export function refusal(code: SaveToComputerFailure, reason: string): PlacementRefusal {
  return { ok: false, code, reason };
}
