import { readFileSync } from 'node:fs';
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { safely } from '../../../shared/guarded.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import { localBuildLabel, localBuildMark, localBuildName } from './local-build-mark.ts';

/** How the build that runs is called. */
type ThisBuild = ReturnType<typeof thisBuild>;

/** Tells the build that runs from every other one by its files: the main program's own, and all beside. */
export function thisBuild(programFile: string) {
  const { version, packageManifestDigest: manifestDigest } = BUILD_VALUES;
  const mainProgramSha256 = safely(() => sha256Hex(readFileSync(programFile)), '');
  const mark = localBuildMark({ manifestDigest, mainProgramSha256 });
  return Object.freeze({
    /** Differs at the first start of another build. */
    name: localBuildName(version, mark),
    /** For people who report a fault. */
    label: localBuildLabel(UI.productName.en, version, mark),
    mark,
  });
}

const STAMP = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/;

/** When it was made, for the log; null for a build that does not say so. */
export function buildLine({ name }: ThisBuild, stamp = BUILD_VALUES.madeAt): string | null {
  return stamp !== null && STAMP.test(stamp)
    ? `start: this build was made ${stamp} (${name})`
    : null;
}
