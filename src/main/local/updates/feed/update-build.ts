/*
 * Turns the values built into the program into update settings, or into a reason why updates are
 * off. The readers throw a LocalUpdateError at a value they can't use, and readLocalUpdateBuild
 * turns it into an off result, so its caller handles no exception. One bad value switches updates
 * off altogether; there is no partly usable build.
 */
import type { UpdateValues } from '../../../../shared/build-values.ts';
import { LOOPBACK_ADDRESS } from '../../../../shared/contracts/local-constants.ts';
import { safely } from '../../../../shared/guarded.ts';
import { hexOf, oneOf, readRecord, text } from '../../../../shared/strict-read.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import { trustRootFromBuild } from '../signed/update-keys.ts';
import { isLocalUpdateError, type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import { parseFeedOrigin, type UpdateFeed } from './feed-addresses.ts';

/** What this build says of its updates, all of it usable, or why it never updates itself. */
export type UpdateBuild = UsableUpdateBuild | UpdateBuildOff;

export type UsableUpdateBuild = ReturnType<typeof readValues>;

/**
 * The code 'off' means that updates weren't switched on; another code means that they were, but a
 * value could not be used.
 */
export interface UpdateBuildOff {
  readonly on: false;
  readonly code: 'off' | LocalUpdateCode;
  readonly detail: string | null;
}

/** Who signs the installers for Windows. */
export type UpdatePublisher = ReturnType<typeof readPublisher>;

export function readLocalUpdateBuild(values: UpdateValues | null): UpdateBuild {
  if (values?.selfUpdate !== 'on') return off('off', null);
  try {
    return readValues(values);
  } catch (error) {
    return isLocalUpdateError(error)
      ? off(error.code, error.detail)
      : off('LOCAL_UPDATE_BUILD_INVALID', 'unexpected');
  }
}

/** The channels that a build may follow. */
const LOCAL_UPDATE_BUILD_CHANNELS = ['stable', 'test'] as const;
const isBuildChannel = oneOf(LOCAL_UPDATE_BUILD_CHANNELS);

/** The first value that can't be used ends the reading: its order says which one is told. */
function readValues({ channel, ...values }: UpdateValues) {
  if (!isBuildChannel(channel)) throw invalid('channel');
  // Read ahead of the object below, since the test certificate is judged by the feed's host.
  const feed = parseFeedOrigin(values.feedOrigin);
  const test = channel === 'test';
  return Object.freeze({
    on: true,
    channel,
    /** Notices of a test build say so. */
    test,
    feed,
    testCertificateSha256: readTestCertificate(values.testCertificateSha256, test, feed),
    trust: trustRootFromBuild(values.keys),
    /** No manifest with a lower running number was ever meant for this build. */
    sequenceFloor: readSequenceFloor(values.sequenceFloor),
    downloadPage: readDownloadPage(values.downloadPage),
    publisher: readPublisher(values.windowsPublisher),
  });
}

/**
 * A certificate is accepted only in a test build whose feed is on the loopback host. The port
 * isn't part of hostname, so it may be any.
 */
function readTestCertificate(sha256: string, test: boolean, { origin }: UpdateFeed): string | null {
  if (sha256 === '') return null;
  if (!test) throw invalid('test-certificate-on-stable');
  if (!hexOf(32)(sha256)) throw invalid('test-certificate');
  if (new URL(origin).hostname !== LOOPBACK_ADDRESS) throw invalid('test-certificate-origin');
  return sha256;
}

function readSequenceFloor(digits: string): number {
  // Allows 1 to 999999999999999, without leading zeros. Fifteen digits stay below 2^53, so Number
  // gives the exact value.
  if (!/^[1-9][0-9]{0,14}$/.test(digits)) throw invalid('sequence-floor');
  return Number(digits);
}

function readDownloadPage(address: string): string {
  // An address that can't be parsed leaves href undefined, which fails the comparison below. That
  // comparison also demands the normalized spelling: a bare host without its closing slash is
  // refused, because URL adds one. A query may stay.
  const { href, protocol, username, password, hash } = safely(() => new URL(address), null) ?? {};
  const plain = href === address && username === '' && password === '' && hash === '';
  if (!plain || protocol !== 'https:') throw invalid('download-page');
  return address;
}

function readPublisher(source: string) {
  // Text that isn't strict JSON becomes null here and ends in the same 'publisher' refusal as a
  // wrong member.
  const document = safely(() => parseStrictJson(source, { maxDepth: 2 }), null);
  const name = text(128);
  const publisher = readRecord(document, { commonName: name, organization: name, country: name });
  if (!publisher) throw invalid('publisher');
  return publisher;
}

function invalid(detail: string): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_BUILD_INVALID', detail);
}

function off(code: UpdateBuildOff['code'], detail: string | null): UpdateBuildOff {
  return Object.freeze({ on: false, code, detail });
}
