import { secretHeaderValue } from '../../../shared/contracts/local-constants.ts';
import { type ProgramConnections, programConnections } from './program-connections.ts';

interface FrontUpstream {
  readonly port: number;
  /** Made anew at every launch of the program, which admits no request without it. */
  readonly hopSecret: Uint8Array;
}

/** A running program as the front reaches it. */
export interface FrontProgram {
  readonly name: string;
  readonly port: number;
  readonly hopValue: string;
  readonly connections: ProgramConnections;
}

export function frontPrograms(idleMs: number) {
  const programs = new Map<string, FrontProgram>();
  return Object.freeze({
    get: (name: string) => programs.get(name),
    /** Null takes the program away; each call cuts the connections to the one before. */
    set(name: string, upstream: FrontUpstream | null) {
      const old = programs.get(name);
      programs.delete(name);
      old?.connections.close();
      if (upstream === null) return;
      const { port, hopSecret } = upstream;
      if (!Number.isInteger(port) || port < 1 || port > 65_535) {
        throw new Error('Invalid upstream port.');
      }
      const hopValue = secretHeaderValue(hopSecret);
      programs.set(name, { name, port, hopValue, connections: programConnections(port, idleMs) });
    },
    clear() {
      for (const { connections } of programs.values()) connections.close();
      programs.clear();
    },
  });
}
