/*
 * Checks how answers from Windows are read and how scripts for it are written, with the run itself
 * replaced by a function that returns a chosen text. The signature tests change one good answer
 * and compare the refusal, the metered tests compare the result and the log, and the others look
 * into the commands that were built.
 */
import { expect, it } from 'vitest';
import {
  checkWindowsSignature,
  type ExpectedSigner,
} from '../../../../src/main/local/updates/windows/code-signature.ts';
import { connectionIsMetered } from '../../../../src/main/local/updates/windows/metered-connection.ts';
import { hiddenRelaunchScript } from '../../../../src/main/local/updates/windows/windows-installer.ts';
import { refusalIn, refusalOf } from './refusal.ts';

const THUMBPRINT = '0123456789ABCDEF'.repeat(3).slice(0, 40);
const EXPECTED: ExpectedSigner = {
  publisher: { commonName: 'Vimra, "Local" Ltd', organization: 'Vimra', country: 'IL' },
  signer: { thumbprints: ['F'.repeat(40), THUMBPRINT] },
};
/**
 * Awkward to read, but it must pass: the comma inside the quotes separates nothing, a doubled
 * quote stands for one, OU occurs twice, and the key o is in lower case with spaces around it and
 * its value.
 */
const SUBJECT = 'CN="Vimra, ""Local"" Ltd", OU=One, OU=Two, o = Vimra , C=IL';
const GOOD = {
  status: 'Valid',
  signatureType: 'Authenticode',
  subject: SUBJECT,
  thumbprint: THUMBPRINT,
  timestamped: true,
};

/** How an installer is refused of which Windows says this; empty where it passes. */
async function refusalWhere(observed: object | string, file = 'C:\\update.exe') {
  const output = typeof observed === 'string' ? observed : JSON.stringify(observed);
  // A pass becomes an empty text and a refusal its code, so one table can hold both.
  return checkWindowsSignature(file, EXPECTED, async () => output).then(() => '', refusalIn);
}

// Where two things are wrong, the row shows which is judged first: the subject before the
// thumbprint, and the thumbprint before the timestamp. A status such as Expired is reported as
// other, not by its own name. A member too many or of the wrong type makes the whole answer
// unreadable.
it.each([
  ['', {}],
  ['SIGNATURE_NOT_VALID NotTrusted', { status: 'NotTrusted' }],
  ['SIGNATURE_NOT_VALID other', { status: 'Expired' }],
  ['SIGNATURE_NOT_VALID other', { status: '' }],
  ['SIGNATURE_NOT_VALID not-authenticode', { signatureType: 'Catalog' }],
  ['SIGNER_SUBJECT', { subject: null, thumbprint: null }],
  ['SIGNER_THUMBPRINT', { thumbprint: 'A'.repeat(40), timestamped: false }],
  ['SIGNER_NOT_TIMESTAMPED', { timestamped: false }],
  ['SIGNATURE_UNCHECKABLE output', { more: 1 }],
  ['SIGNATURE_UNCHECKABLE output', { timestamped: 'true' }],
  ['SIGNATURE_UNCHECKABLE output', { thumbprint: THUMBPRINT.toLowerCase() }],
])('judges an installer by what Windows says of it: %s', async (refusal, change) => {
  expect(await refusalWhere({ ...GOOD, ...change })).toBe(refusal);
});

// Each row spoils the good subject in one way. OU="x, O=Vimra" holds the wanted text inside a
// quoted value, which would mislead a plain search for O=Vimra. In the row with the open quote CN
// is put last, so that no later quote can close it.
it.each([
  ['another case', SUBJECT.replace('Vimra,', 'vimra,')],
  ['two common names', `${SUBJECT}, CN=Vimra`],
  ['no country', SUBJECT.replace(', C=IL', '')],
  ['a comma at the end', `${SUBJECT},`],
  ['an empty element', SUBJECT.replace(', OU=One', ', ')],
  ['a space before the quote', SUBJECT.replace('="', '= "')],
  ['text behind the quote', SUBJECT.replace('Ltd"', 'Ltd" x')],
  ['a quote that stays open', 'O=Vimra, C=IL, CN="Vimra, ""Local"" Ltd'],
  ['another value that holds the wanted one', SUBJECT.replace('o = Vimra', 'OU="x, O=Vimra"')],
  ['a name without end', `${SUBJECT}, OU=${'x'.repeat(2048)}`],
])('takes nobody for the publisher who is named with %s', async (_, subject) => {
  expect(await refusalWhere({ ...GOOD, subject })).toBe('SIGNER_SUBJECT');
});

it('says nothing about a file where Windows gave no answer', async () => {
  expect(await refusalWhere('')).toBe('SIGNATURE_UNCHECKABLE output');
  // Space and a line end around the JSON do no harm, but an empty answer is no answer.
  expect(await refusalWhere(` ${JSON.stringify(GOOD)}\r\n`)).toBe('');
  const fails = checkWindowsSignature('C:\\update.exe', EXPECTED, () =>
    Promise.reject(new Error()),
  );
  expect(await fails.catch(refusalIn)).toBe('SIGNATURE_UNCHECKABLE run');
});

it('hands a path over that can be nothing but a path', async () => {
  const asked: (readonly string[])[] = [];
  const run = async (args: readonly string[]) => {
    asked.push(args);
    return JSON.stringify(GOOD);
  };
  // PowerShell takes the curly quotes U+2018 to U+201B for single quotes too, so each is doubled
  // like the plain one. Otherwise a file name could end the quoted path and go on as code.
  await checkWindowsSignature("C:\\O'Neil\\a\u2018b\u2019c\u201ad\u201b.exe", EXPECTED, run);
  const [args = []] = asked;
  expect(args.slice(0, -1).join(' ')).toBe(
    '-NoLogo -NoProfile -NonInteractive -InputFormat None -EncodedCommand',
  );
  // -EncodedCommand takes base64 over UTF-16LE, so the script is decoded that way before it is
  // searched.
  expect(Buffer.from(args.at(-1) ?? '', 'base64').toString('utf16le')).toContain(
    "-LiteralPath 'C:\\O''Neil\\a\u2018\u2018b\u2019\u2019c\u201a\u201ad\u201b\u201b.exe'\n",
  );
  // A line break in the path is refused before run is called, which is why asked still holds one
  // entry.
  const broken = checkWindowsSignature('C:\\a\nb.exe', EXPECTED, run);
  expect(await broken.catch(refusalIn)).toBe('SIGNATURE_UNCHECKABLE path');
  expect(asked).toHaveLength(1);
});

// The answer none, or a number and two flags. 2 and 3 count as metered by themselves; 1 and 0 do
// not, unless a flag is True, as in 1|True|False and 0|False|True.
it.each([
  [false, ['none\r\n', '1|False|False', '0|False|False']],
  [true, ['2|False|False', '3|False|False', '1|True|False', '0|False|True']],
])('reads whether the connection costs by use: %s', async (isMetered, outputs) => {
  const log: string[] = [];
  for (const output of outputs) {
    expect(
      await connectionIsMetered(
        async () => output,
        line => log.push(line),
      ),
    ).toBe(isMetered);
  }
  expect(log).toEqual([]);
});

it.each(['4|False|False', '1|false|False', '', null])(
  'downloads where nobody knows the cost: %j',
  async output => {
    const log: string[] = [];
    // The ?? replaces null but not the empty text, so null makes the run itself fail while '' is
    // passed on as an answer. Both end in false and one logged line.
    const run = async () => output ?? Promise.reject(new Error('It took too long.'));
    expect(await connectionIsMetered(run, line => log.push(line))).toBe(false);
    expect(log).toEqual([expect.stringContaining('LOCAL_UPDATE_METERED_UNREADABLE')]);
  },
);

it('opens the program again after a silent install, and only with plain switches', () => {
  const script = (argument: string) =>
    hiddenRelaunchScript({
      installer: 'C:\\a.exe',
      command: ["C:\\O'Neil.exe", 'C:\\My programs\\main.js'],
      args: [argument],
      powershell: 'C:\\powershell.exe',
    });
  // Wait-Process parts the script: what installs stands before it, what opens the program again
  // behind it. The second part is quoted twice, so the quote in O'Neil is doubled for the inner
  // script and again for the outer one, which makes four. The path with a space also gets double
  // quotes, to stay one argument.
  const [install, open] = script('--start-hidden').split('Wait-Process');
  expect(install).toContain("-FilePath 'C:\\a.exe' -ArgumentList '--updated', '/S'");
  // A text within the text of another script.
  expect(open).toContain(
    `-FilePath ''C:\\O''''Neil.exe'' -ArgumentList ''"C:\\My programs\\main.js"'', ''--start-hidden''`,
  );
  // Refused are a single dash, a capital, a space, a quote, and 65 letters behind the dashes.
  for (const argument of ['-hidden', '--Hidden', '--a b', "--a'", `--${'a'.repeat(65)}`]) {
    expect(refusalOf(() => script(argument))).toBe('INSTALL_NOT_NOW relaunch-argument');
  }
});
