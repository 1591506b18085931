import { spawnSync } from 'node:child_process';

/** Which of these programs this system doesn't have, so that tests which need them are left out. */
export function lacking(...programs: readonly string[]): readonly string[] {
  return programs.filter(program => spawnSync(program, ['--version']).status !== 0);
}
