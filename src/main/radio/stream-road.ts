import type { ServerResponse } from 'node:http';
import { finished } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Session } from '../../platform/sessions.ts';
import { LOCAL_ORIGIN, NO_PAGE_POLICY } from '../../shared/contracts/local-constants.ts';
import { RADIO_SCHEME } from '../../shared/contracts/private-schemes.ts';
import {
  RADIO_ANSWER,
  RADIO_STREAM_PATH,
  RADIO_STREAM_URL_PREFIX,
} from '../../shared/contracts/radio.ts';
import { guardedAsync } from '../../shared/guarded.ts';
import type { LocalFront } from '../local/front/local-front.ts';
import type { RadioTuner } from './tuner/radio-tuner.ts';
import { parseRadioStreamUrl } from './tuner/stream-address.ts';
import { refuseStream } from './tuner/stream-token.ts';

export interface StreamRoadPorts {
  readonly pageSession: Pick<Session, 'setSchemeHandler'>;
  /** Absent when it could not be made: then nothing of the workspace opens. */
  readonly front: Pick<LocalFront, 'setAnswer'> | undefined;
}

/**
 * How a page hears a station: the address that it plays leads to the front, which has the tuner
 * answer there, behind its gate and its lock.
 */
export function openStreamRoad(
  { pageSession, front }: StreamRoadPorts,
  { handleStreamRequest }: Pick<RadioTuner, 'handleStreamRequest'>,
): void {
  pageSession.setSchemeHandler(RADIO_SCHEME, ({ url }) => {
    const token = parseRadioStreamUrl(url);
    return token === null ? null : { redirect: LOCAL_ORIGIN + RADIO_STREAM_PATH + token };
  });
  front?.setAnswer(RADIO_ANSWER, async ({ method = '', url = '', headers }, response) => {
    response.setHeader('Content-Security-Policy', NO_PAGE_POLICY);
    const asked = { method, url: url.replace(RADIO_STREAM_PATH, RADIO_STREAM_URL_PREFIX) };
    const answered = await guardedAsync(
      console.warn,
      '[radio] stream handler',
      () => handleStreamRequest(asked),
      'refusing the request',
    );
    const answer = answered ?? refuseStream(403);
    if (answer.body === null) {
      response.writeHead(answer.status, answer.headers).end();
      return;
    }
    const rest = restHeaders(headers.range);
    response.writeHead(rest ? 206 : answer.status, { ...answer.headers, ...rest });
    await send(answer.body, response);
  });
}

/**
 * When a stream breaks off, the engine asks for the rest while it plays what it has. Told that this
 * is the rest, it plays on without a gap; else it would first wait for all that was heard to pass.
 */
function restHeaders(range = '') {
  const [, from] = /^bytes=([1-9]\d*)-$/.exec(range) ?? [];
  return from && { 'Content-Range': `bytes ${from}-${ENDLESS - 1}/${ENDLESS}` };
}

/** The engine wants to know an end: this one is years away. */
const ENDLESS = 1e12;

/** Asks the station for no piece before the page has taken the last; a broken stream breaks off. */
async function send(music: AsyncIterable<Uint8Array>, response: ServerResponse): Promise<void> {
  const pieces = music[Symbol.asyncIterator]();
  // Whoever waits for the next piece would learn only with it that the page has gone.
  finished(response, () => void pieces.return?.());
  await pipeline({ [Symbol.asyncIterator]: () => pieces }, response).catch(() => {});
}
