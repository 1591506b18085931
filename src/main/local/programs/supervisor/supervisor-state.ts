export type SupervisorPhase =
  'idle' | 'starting' | 'running' | 'recovering' | 'failed' | 'stopping' | 'stopped';

export type ProgramState =
  'idle' | 'backoff' | 'starting' | 'ready' | 'stopping' | 'stopped' | 'failed';

/** Why a program that used up its launches did: what its last attempt came to. */
export type SpentReason = 'never-ready' | 'launch-failed' | 'crashed-repeatedly';

/** Besides these, the code for which the front did not open. */
export type FailureReason = SpentReason | 'launch-refused' | `fatal:${string}` | `LOCAL_${string}`;

export type SupervisorFailure = Readonly<{
  child: string;
  reason: FailureReason;
  launches: number;
}>;

export type ProgramView = Readonly<{
  name: string;
  state: ProgramState;
  /** Only while the program lives. */
  pid?: number;
  /** Within the time that its restart budget counts. */
  launches: number;
}>;

export type SupervisorState = Readonly<{
  phase: SupervisorPhase;
  failure?: SupervisorFailure;
  children: readonly ProgramView[];
}>;
