import type { Application } from '../../../platform/application.ts';
import { COPY_TICKET_PATH } from '../../../shared/contracts/copy-to-this-computer.ts';
import { RADIO_ANSWER, RADIO_STREAM_PATH } from '../../../shared/contracts/radio.ts';
import { LocalShellError } from '../vault/shell-error.ts';
import type { FrontRoute } from './front-routes.ts';
import { installLocalHostResolverRule } from './host-resolver-rule.ts';
import { createLocalFront } from './local-front.ts';

export const LOCAL_DEFAULT_ROUTES: readonly FrontRoute[] = Object.freeze([
  Object.freeze({ prefix: '/ws/', upstream: 'backend', upgrades: true }),
  // Not the page server, which serves all else outside "/ws/": it has no key to the files.
  Object.freeze({ prefix: COPY_TICKET_PATH, upstream: 'backend' }),
  // The main side answers these itself.
  Object.freeze({ prefix: RADIO_STREAM_PATH, upstream: RADIO_ANSWER }),
  Object.freeze({ prefix: '/', upstream: 'pages' }),
]);

/** Opens the way from the private host to the front, which only works before the engine starts. */
export async function prepareLocalShellBeforeReady({
  app,
}: {
  readonly app: Pick<Application, 'isReady' | 'switches'>;
}) {
  if (app.isReady()) throw new LocalShellError('LOCAL_ADDRESS_TOO_LATE');
  const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
  try {
    const port = await front.listen();
    // It may have become ready meanwhile.
    const isReady = () => app.isReady();
    const hostResolverRules = installLocalHostResolverRule(app.switches, port, isReady);
    return Object.freeze({ front, port, hostResolverRules });
  } catch (error) {
    await front.close();
    throw error;
  }
}
