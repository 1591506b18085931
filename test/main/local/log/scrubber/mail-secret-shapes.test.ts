/*
 * Checks that tokens and codes in a line of mail logs are replaced while the text around them
 * stays, and that long repetitive lines do not slow this down.
 */
import { expect, it } from 'vitest';
import { scrubMailSecrets } from '../../../../../src/main/local/log/scrubber/mail-secret-shapes.ts';
import { effort } from '../../../../support/effort.ts';

const LONG = 'Ab0'.repeat(20);

// Eight characters after a token's name are enough for removal, seven are not. An error code in
// capitals survives after "code=", but not with ".x" attached or after "token=".
it.each([
  ['access_token=12345678&x=1', 'access_token=[redacted]&x=1'],
  ['access_token=1234567', 'access_token=1234567'],
  ['{"refresh_token" : "abcdefgh"}', '{"refresh_token" : "[redacted]"}'],
  ['?code=abcdefgh;', '?code=[redacted];'],
  ['authorization_code=abcdefgh', 'authorization_code=abcdefgh'],
  ['event=round code=LOCAL_MAIL_TIMEOUT', 'event=round code=LOCAL_MAIL_TIMEOUT'],
  ['code=LOCAL_MAIL_TIMEOUT.x', 'code=[redacted]'],
  ['token=LOCAL_MAIL_TIMEOUT', 'token=[redacted]'],
  ['Authorization: bearer abc.def-ghi==', 'Authorization: bearer [redacted]'],
  [`x%3DeyJhbGciOiJ.${LONG}.sig, y`, 'x%3D[redacted], y'],
  [`(Ew${LONG}==)`, '([redacted])'],
  [`0.A${LONG}`, '[redacted]'],
  [`M.C${LONG}!*$`, '[redacted]'],
  [`ya29.${LONG}`, '[redacted]'],
  [`1//${LONG}`, '[redacted]'],
  [`4/${LONG}`, '[redacted]'],
  ['', ''],
  [undefined, ''],
])('%j becomes %j', (line, scrubbed) => expect(scrubMailSecrets(line)).toBe(scrubbed));

// Each part, repeated 20,000 times, offers a possible beginning at many places; a pattern that
// searched on from each would take quadratic time.
it.each(['eyJ', 'code ', 'Bearer ', 'M.A', '1/', 'Ew/', '"', 'eyJaaaaaa.', 'a'])(
  'stays quick on a line of nothing but "%s"',
  part => expect(effort(part.repeat(20_000), scrubMailSecrets)).toBeLessThan(100),
);
