import type { Peers } from '../../../shared/contracts/child-protocol.ts';
import type { LaunchRecord } from './process-launcher.ts';

/** All that the supervisor knows of a program. */
export type ChildDefinition = Readonly<{
  name: string;
  /** The front never forwards to this program; else its upstream carries the program's name. */
  frontUpstream?: false;
  /** Programs defined before this one, whose addresses it is given at its start. */
  peers: readonly string[];
  launch: Readonly<Omit<LaunchRecord, 'name'>>;
  readyTimeoutMs: number;
  stopGraceMs: number;
  killGraceMs: number;
  restart: RestartPolicy;
  health?: HealthPolicy;
  /** Called at every launch; the caller wipes the secrets once they are sent. */
  startPayload(context: Readonly<{ peers: Peers }>): StartPayload;
}>;

export type RestartPolicy = Readonly<{
  maxLaunches: number;
  windowMs: number;
  initialBackoffMs: number;
  maxBackoffMs: number;
}>;

export type HealthPolicy = Readonly<{ intervalMs: number; timeoutMs: number; maxMisses?: number }>;

type StartPayload = Readonly<{
  secrets?: Readonly<Record<string, Uint8Array>>;
  settings?: Readonly<Record<string, string>>;
}>;
