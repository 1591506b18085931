import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { safely } from '../../../shared/guarded.ts';
import { localBuildMark, localBuildName } from './local-build-mark.ts';

/** The name of the build that runs, by its main program's own file. */
export function thisBuild(programFile: string): string {
  const mainProgramSha256 = safely(
    () => createHash('sha256').update(readFileSync(programFile)).digest('hex'),
    '',
  );
  return localBuildName(BUILD_VALUES.version, localBuildMark({ mainProgramSha256 }));
}
