import { join } from 'node:path';
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { S } from '../../../shared/texts/sentences.ts';
import { updateText } from '../../../shared/texts/update-texts.ts';
import { systemClock } from '../../../shared/timers.ts';
import { showStartFailure } from '../quit/failed-start/start-failure-box.ts';
import { checkLocalPackageInSteps } from '../updates/package/package-check.ts';
import type { FirstCard } from './first-card.ts';
import type { ProgramGround } from './program-ground.ts';

/**
 * Whether the start may go on: an installed program runs the local programs only as they were built.
 * Where it may not, the person was told, unless they have closed the card themselves.
 */
export async function packageIsWhole(
  { desktop, quitRoad, log }: ProgramGround,
  card: FirstCard,
): Promise<boolean> {
  const { application: app } = desktop;
  if (!app.packaged) return true;
  const { packageManifestDigest, updates } = BUILD_VALUES;
  const begunAt = systemClock.elapsed();
  card.setStep('files');
  const check = await checkLocalPackageInSteps(
    join(app.resources, 'local'),
    packageManifestDigest,
    (done, total) => card.setStep('files', { done, total }),
  );
  if (card.closedByPerson()) return false;
  if (check.ok) {
    const tookMs = Math.round(systemClock.elapsed() - begunAt);
    log(`start: the package's ${check.files.length} files were checked whole in ${tookMs} ms`);
    card.setStep('preparing');
    return true;
  }
  log(`start: LOCAL_PACKAGE_DAMAGED (${check.detail})`);
  card.close();
  const language = card.language();
  const sentence = packageDamagedSentence(language, updates?.downloadPage ?? null);
  await quitRoad.endFailedStart(await showStartFailure(desktop, { sentence, language }));
  return false;
}

/** Null: this build names no page from which it is installed. */
function packageDamagedSentence(language: InterfaceLanguage, downloadPage: string | null): string {
  return downloadPage === null
    ? S.appIncomplete[language]
    : updateText('package-damaged', language, { page: downloadPage });
}
