/** A local program inherits these variables of the main side and no others. */
const INHERITED = Object.freeze({
  windows: new Set([
    'SYSTEMROOT',
    'WINDIR',
    'TEMP',
    'TMP',
    'USERPROFILE',
    'LOCALAPPDATA',
    'APPDATA',
    'PATH',
    'PATHEXT',
    'COMSPEC',
    'PROGRAMDATA',
    'NUMBER_OF_PROCESSORS',
    'PROCESSOR_ARCHITECTURE',
  ]),
  others: new Set(['HOME', 'TMPDIR', 'PATH', 'USER', 'LOGNAME', 'LANG', 'LC_ALL', 'LC_CTYPE']),
});

/** They would change where a program's traffic goes or which code it runs. */
const FORBIDDEN = new Set([
  'HTTP_PROXY',
  'HTTPS_PROXY',
  'ALL_PROXY',
  'NO_PROXY',
  'NODE_OPTIONS',
  'NODE_PATH',
  'NODE_EXTRA_CA_CERTS',
  'NODE_TLS_REJECT_UNAUTHORIZED',
  'NODE_REDIRECT_WARNINGS',
]);

/**
 * Compares in capitals, so 'node_options' is refused just like 'NODE_OPTIONS'.
 */
export function isForbiddenChildVariable(name: string): boolean {
  return FORBIDDEN.has(name.toUpperCase());
}

/**
 * Copies the permitted variables of the parent, then lays the extra ones over them, so an extra
 * value wins over an inherited one of the same name.
 */
export function buildChildEnvironment(
  parent: Readonly<Record<string, string | undefined>>,
  platform: NodeJS.Platform,
  extra: Readonly<Record<string, unknown>> = {},
): Record<string, string> {
  const windows = platform === 'win32';
  const inherited = windows ? INHERITED.windows : INHERITED.others;
  const environment: Record<string, string> = {};
  for (const [name, value] of Object.entries(parent)) {
    if (typeof value !== 'string') continue;
    // Windows ignores case in these names: 'Path' matches 'PATH' and keeps its own spelling in the
    // result. Elsewhere the name must match exactly.
    if (inherited.has(windows ? name.toUpperCase() : name)) environment[name] = value;
  }
  for (const [name, value] of Object.entries(extra)) {
    // A forbidden name in the parent is left out silently, as it is not on the inherited list; one
    // passed in extra is a caller's mistake and throws.
    if (isForbiddenChildVariable(name)) {
      throw new Error(`A local process may not be given ${name}.`);
    }
    if (typeof value !== 'string') throw new Error(`Environment value of ${name} must be text.`);
    environment[name] = value;
  }
  return environment;
}
