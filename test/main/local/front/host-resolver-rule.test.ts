/*
 * Checks how the private host name is mapped to the front through a command-line switch before the
 * program is ready. A small fake application keeps its switches in a map and decides when it
 * reports itself ready. The cases cover rules that can stand beside the mapping, rules that clash
 * with it, and a start that comes too late.
 */
import { expect, test } from 'vitest';
import { prepareLocalShellBeforeReady } from '../../../../src/main/local/front/prepare-local-shell.ts';
import { LOCAL_HOST } from '../../../../src/shared/contracts/local-constants.ts';

const SWITCH = 'host-resolver-rules';

/** `readyAfter`: how often the program says that it is not ready yet. */
function application(rules?: string, readyAfter = Number.POSITIVE_INFINITY) {
  // Without rules the map is empty and has() is false; an empty string still counts as a switch
  // that is set.
  const values = new Map(rules === undefined ? [] : [[SWITCH, rules]]);
  let asked = 0;
  return {
    values,
    isReady() {
      // With readyAfter 0 the first question already gets true; with 1 the first gets false and
      // the second true.
      asked += 1;
      return asked > readyAfter;
    },
    switches: {
      has: (name: string) => values.has(name),
      value: (name: string) => values.get(name) ?? '',
      // Replaces the old value, so rules that are to survive must be part of the new one.
      append: (name: string, value: string) => void values.set(name, value),
    },
  };
}

test.each([
  undefined,
  '',
  ' ',
  'MAP example.org 10.0.0.1',
  'EXCLUDE localhost',
  'MAP',
  'map *.org x',
])('maps the private host to the listening front, before the rules %j', async rules => {
  const app = application(rules);
  const { front, port, hostResolverRules } = await prepareLocalShellBeforeReady({ app });
  expect(front.port).toBe(port);
  await front.close();
  const own = `MAP ${LOCAL_HOST} 127.0.0.1:${port}`;
  // Missing or blank rules leave the front's own rule alone; others follow it unchanged after a
  // comma.
  expect(hostResolverRules).toBe(rules?.trim() ? `${own}, ${rules}` : own);
  expect(app.values.get(SWITCH)).toBe(hostResolverRules);
});

test.each([
  'MAP * 10.0.0.1',
  'MAP a b, map *.INTERNAL 10.0.0.1',
  'MAP *.internal:443 10.0.0.1:443',
  `map ${LOCAL_HOST.toUpperCase()} 10.0.0.1`,
  `MAP ${LOCAL_HOST.replace('.', '?')} 10.0.0.1`,
  'EXCLUDE 127.0.0.1',
  'EXCLUDE 127.0.0.?',
  `EXCLUDE ${LOCAL_HOST}`,
])('refuses to start beside %j', async rules => {
  const app = application(rules);
  await expect(prepareLocalShellBeforeReady({ app })).rejects.toMatchObject({
    code: 'LOCAL_ADDRESS_CONFLICT',
  });
  // A refused start leaves the switch as it was.
  expect(app.values.get(SWITCH)).toBe(rules);
});

// The case with 1 passes only if readiness is asked again after a first no; in both cases no
// switch may be written.
test.each([0, 1])('comes too late once the program is ready (%i)', async readyAfter => {
  const app = application(undefined, readyAfter);
  await expect(prepareLocalShellBeforeReady({ app })).rejects.toMatchObject({
    code: 'LOCAL_ADDRESS_TOO_LATE',
  });
  expect(app.values.size).toBe(0);
});
