/*
 * Builds a frozen part whose start registers two handlers, one for statements and one for opening
 * external pages, both made by helpers around the same page session. Their outcomes go to one log
 * function, which puts the part's name first and leaves out empty words such as an absent cause.
 */
import type { Part, PartSetup } from '../parts/part.ts';
import { hostedOpenExternal } from './hosted-open-external.ts';
import { hostedStatements } from './hosted-statements.ts';

const SAGEMOOR_WINDOW = 'sagemoor-window';

/** Serves the partner service's page inside the workspace, and keeps nothing. */
export function sagemoorWindowPart({
  pageSession,
  openExternal,
  log,
}: Pick<PartSetup, 'pageSession' | 'openExternal' | 'log'>): Part {
  const tell = (...words: readonly (string | undefined)[]) =>
    log([SAGEMOOR_WINDOW, ...words].filter(Boolean).join(' '));
  return Object.freeze<Part>({
    name: SAGEMOOR_WINDOW,
    start({ handle, requestHostedStatement, accessSnapshot }) {
      const statements = hostedStatements({
        pageSession,
        requestStatement: requestHostedStatement,
        // Asked through a function, so the access state is read when needed and not fixed at
        // start; a missing snapshot counts as not unlocked.
        isUnlocked: () => accessSnapshot()?.state === 'unlocked',
        log: (outcome, cause) => tell('hosted-statement', outcome, cause),
      });
      const opening = hostedOpenExternal({
        pageSession,
        openExternal,
        log: outcome => tell('open-external', outcome),
      });
      handle('statement', statements);
      handle('open-external', opening);
    },
  });
}
