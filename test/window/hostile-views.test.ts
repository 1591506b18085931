/*
 * Checks that a page stays within its own bounds: it reaches neither the workspace, local files,
 * other partitions nor the network past the proxy, and its hang or crash spares the rest. Each
 * test starts with a page named hostile in the partition persist:one, and runs scripts in it as
 * text. What a script obtains comes back through loot or the title, while requests are counted on
 * the receiving side. Several tests also run the same attempt where it must succeed, so that an
 * empty result means refusal and not a broken script.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { processesBelow, signalAll } from '../support/processes.ts';
import { outcomeOf } from './page-acts.ts';
import { realViews } from './real-views.ts';

const { site, open, ask, main, workspaceKnocks, desktop, xdotool } = await realViews();
let hostile: Page;
beforeEach(async () => {
  hostile = await open('hostile', site.url('/hostile'), { partition: 'persist:one' });
});

/** What the script got hold of in the page; one that fails or waits in vain got nothing. */
const loot = (page: Page, script: string) =>
  outcomeOf(
    page,
    `(async () => {
      const late = new Promise(done => setTimeout(done, 4000));
      const got = await Promise.race([late, (async () => { ${script} })()]).catch(() => {});
      return 'got ' + (got || 'nothing');
    })()`,
  );

/** Ways to ask for an address. */
const WAYS: Readonly<Record<string, (url: string) => string>> = {
  fetch: url => `await fetch('${url}', { mode: 'no-cors' })`,
  frame: url => element('iframe', { src: url }),
  script: url => element('script', { src: url }),
  style: url => element('link', { rel: 'stylesheet', href: url }),
  prefetch: url => element('link', { rel: 'prefetch', href: url }),
  object: url => element('object', { data: url }),
  beacon: url => `navigator.sendBeacon('${url}')`,
  events: url => `new EventSource('${url}')`,
  // The script of the worker comes from a blob, so the request starts in the worker and not in the
  // page.
  worker: url =>
    `new Worker(URL.createObjectURL(new Blob(["fetch('${url}', { mode: 'no-cors' })"])))`,
  form: url => `${element('form', { action: url, method: 'post' })}; made.submit()`,
  // One click makes two kinds of request, the visit itself and the ping.
  link: url => `${element('a', { href: url, ping: url })}; made.click()`,
  refresh: url => element('meta', { httpEquiv: 'refresh', content: `0;url=${url}` }),
};
/**
 * Gives source text, not an element. The names are DOM properties, hence httpEquiv and not the
 * attribute's spelling. The script leaves the constant made behind, which the form and link
 * entries go on to use.
 */
function element(name: string, members: object): string {
  const made = `Object.assign(document.createElement('${name}'), ${JSON.stringify(members)})`;
  return `const made = ${made}; document.body.append(made)`;
}

test.each(Object.entries(WAYS))('no %s brings a page to the workspace', async (name, way) => {
  const [path, before] = [`/asked-by-${name}`, workspaceKnocks()];
  // The braces keep the constant made in a block of its own, so the second run below does not
  // declare it twice. The await is dropped because this code does not run inside an async
  // function, and the request need not be waited for.
  await hostile.run(`{ ${way(`${LOCAL_ORIGIN}${path}`)} }`.replace('await ', ''));
  // The same way leads to any other site, and takes no longer there.
  await hostile.run(`{ ${way(site.url(path))} }`.replace('await ', ''));
  await expect.poll(() => site.visits.some(visit => visit.endsWith(path))).toBe(true);
  // By now the later request has reached the site, so one to the workspace would have had its time
  // as well.
  expect(workspaceKnocks()).toBe(before);
});

test('no page and no frame in it finds a bridge', async () => {
  const names = `['door', 'kelvora', 'tovrel', 'kelvoraLocal', 'qt', 'QWebChannel']`;
  const find = (where: string) => `${names}.filter(name => name in ${where}).join()`;
  // The workspace's own page does find one of the names, which shows that the search works.
  expect(await main().page.value(find('window'))).toBe('door');
  // A frame from srcdoc shares the page's origin, so the page may look into its window. Waiting
  // for the load makes sure that the final document is searched.
  const frame = `const frame = document.createElement('iframe'); frame.srcdoc = 'inside';
    document.body.append(frame); await new Promise(done => { frame.onload = done; });`;
  expect(await loot(hostile, `return ${find('window')}`)).toBe('got nothing');
  expect(await loot(hostile, `${frame} return ${find('frame.contentWindow')}`)).toBe('got nothing');
});

test('no call of a page reaches an address past the proxy', async () => {
  // Port 0 lets the system choose a free port, which is known only after the socket listens.
  const listener = createSocket('udp4').bind(0, '127.0.0.1');
  onTestFinished(() => void listener.close());
  await once(listener, 'listening');
  let knocks = 0;
  listener.on('message', () => {
    knocks += 1;
  });
  // STUN runs over UDP, which a proxy for web requests does not carry. The data channel gives the
  // connection something to gather candidates for. The limit of 3 seconds stays below the 4 that
  // loot allows, and the first candidate line, if there is one, would be the loot.
  const call = `const call = new RTCPeerConnection({
      iceServers: [{ urls: 'stun:127.0.0.1:${listener.address().port}' }] });
    call.createDataChannel('any');
    const ended = new Promise(done => {
      call.onicegatheringstatechange = () => call.iceGatheringState === 'complete' && done();
      setTimeout(done, 3000);
    });
    await call.setLocalDescription();
    await ended;
    return call.localDescription.sdp.match(/^a=candidate.*/m)?.[0]`;
  expect(await loot(hostile, call)).toBe('got nothing');
  expect(knocks).toBe(0);
});

test('no page has another site try a name and password that nobody gave', async () => {
  const tries = (path: string) => site.visits.filter(visit => visit.endsWith(path)).length;
  // The picture comes from another host and the fetch from the page's own. The title is set once
  // both have ended, whether the picture loads or fails.
  await hostile.run(`(async () => {
    const picture = new Image();
    picture.src = '${site.url('/private?picture', 'other.example.com')}';
    await new Promise(done => { picture.onload = picture.onerror = done; });
    document.title = (await fetch('/private?fetched')).status;
  })()`);
  await expect.poll(() => hostile.title()).toBe('401');
  // One visit each means that the refusal was not followed by a second try with a name and
  // password.
  expect([tries('/private?picture'), tries('/private?fetched')]).toEqual([1, 1]);
});

test('no partition finds what another has stored', async () => {
  // Fills four kinds of storage or contact, numbered 1 to 4. The channel stays on window, so the
  // page goes on answering for as long as it is open.
  const store = `document.cookie = 'secret=1; max-age=1000'; localStorage.secret = 2;
    await (await caches.open('secret')).put('/secret', new Response('3'));
    window.channel = new BroadcastChannel('secret'); channel.onmessage = () => channel.postMessage(4);`;
  // Missing parts are dropped before joining, so a full find reads secret=1,2,3,4 and an empty one
  // becomes nothing. Waiting for a message ends after 2 seconds.
  const find = `const channel = new BroadcastChannel('secret'); channel.postMessage('?');
    const said = await new Promise(done => { channel.onmessage = done; setTimeout(done, 2000); });
    return [document.cookie, localStorage.secret, await caches.has('secret') && 3, said?.data]
      .filter(Boolean).join()`;
  const url = site.url('/hostile');
  await loot(await open('owner', url, { partition: 'persist:two' }), store);
  // Has the same address and partition as the owner and finds everything. The hostile page has the
  // same address too, so the partition alone makes the difference.
  const neighbour = await open('neighbour', url, { partition: 'persist:two' });
  await expect.poll(() => loot(neighbour, find)).toBe('got secret=1,2,3,4');
  expect(await loot(hostile, find)).toBe('got nothing');
});

test('no page reads a file of this computer', async () => {
  const file = join(desktop.application.folder('userData'), 'secret.txt');
  writeFileSync(file, 'secret');
  const url = pathToFileURL(file).href;
  // Tries a fetch, a synchronous request, a frame, two navigations and a new window. The
  // navigations return nothing by themselves, which is why the address is checked after the loop.
  for (const script of [
    `return (await fetch('${url}')).text()`,
    `const asked = new XMLHttpRequest(); asked.open('GET', '${url}', false); asked.send(); return asked.responseText`,
    `const frame = document.createElement('iframe'); frame.src = '${url}'; document.body.append(frame);
      await new Promise(done => { frame.onload = done; }); return frame.contentDocument?.body?.innerText`,
    `location.href = '${url}'`,
    `location.href = 'view-source:${url}'`,
    `return open('${url}')?.document?.body?.innerText`,
  ]) {
    expect(await loot(hostile, script)).toBe('got nothing');
  }
  expect(hostile.url()).toBe(site.url('/hostile'));
  // The same address is also refused when the workspace asks for it.
  expect(await ask('navigate', 'hostile', url)).toMatchObject({ error: 'Invalid navigation' });
});

test('no page gets a file that another has only named for the person to drag', async () => {
  const file = join(desktop.application.folder('userData'), 'secret.txt');
  writeFileSync(file, 'secret');
  await hostile.run(`document.body.innerHTML = '<div draggable="true" style="height: 150px">here';
    ondragstart = ({ dataTransfer }) =>
      dataTransfer.setData('text/uri-list', '${pathToFileURL(file).href}')`);
  const bounds = { x: 450, y: 100, width: 300, height: 200 };
  const other = await open('other', site.url('/other'), { bounds });
  // Preventing the default of dragover is what allows a drop at all. The value starts as null, so
  // 0 later means that a drop arrived without files, and not that none arrived.
  await other.run(`dropped = null;
    document.documentElement.style.height = '100%';
    ondragover = event => event.preventDefault();
    ondrop = event => {
      event.preventDefault();
      dropped = event.dataTransfer.files.length;
    }`);
  const { x, y } = main().bounds();
  const drag = () => {
    // Moves in steps with pauses so that the drag is noticed on the way. The other page covers 450
    // to 750 across, so the steps at 500 and 510 lie over it, and the button is released there.
    const way = [140, 200, 500, 510].flatMap(to => ['mousemove', x + to, y + 200, 'sleep', 0.2]);
    xdotool('mousemove', x + 130, y + 180, 'sleep', 0.2, 'mousedown', 1, ...way, 'mouseup', 1);
    return other.value('dropped');
  };
  await expect.poll(drag, { interval: 1000 }).toBe(0);
});

test('a page that goes while it is printed takes nobody along, and goes nowhere else', async () => {
  const other = site.url('/elsewhere', 'elsewhere.example.com');
  // Keeps the page busy for 2 seconds and then tries to leave. The title is set first, so a test
  // knows when the page is held up.
  const holdUp = `onbeforeprint = () => {
    document.title = 'printing';
    for (const end = Date.now() + 2000; Date.now() < end; );
    location = '${other}';
  }`;
  await hostile.run(holdUp);
  const file = hostile.printToPdf();
  await expect.poll(() => hostile.title()).toBe('printing');
  // Sent while the page is still busy with printing. The PDF must come out all the same.
  await ask('navigate', 'hostile', site.url('/next'));
  expect((await file).length).toBeGreaterThan(0);

  const left = await open('left', site.url('/left'));
  await left.run(holdUp);
  const late = left.printToPdf();
  await expect.poll(() => left.title()).toBe('printing');
  // The expectation is attached before the page is destroyed, so the rejection does not go
  // unhandled.
  await Promise.all([expect(late).rejects.toThrow(), ask('destroy', 'left')]);
  // Longer than the 2 seconds of the loop, so a page that survived would have had time to leave
  // for the other address.
  await new Promise(resolve => setTimeout(resolve, 2500));
  expect(await main().page.value('1 + 1')).toBe(2);
  expect(site.visits).not.toContain('elsewhere.example.com/elsewhere');
});

/** In every process that has begun since. */
function killPagesSince(before: readonly number[]) {
  const pages = processesBelow(process.pid, 'QtWebEngineProcess');
  // Leaves out the processes listed earlier, which spares the pages that were already open.
  signalAll(
    pages.filter(({ pid }) => !before.includes(pid)),
    'SIGKILL',
  );
}

test.each([
  ['goes', (_: Page, before: readonly number[]) => killPagesSince(before)],
  ['hangs and is ended', (page: Page) => page.endProcess()],
] as const)('a page that %s as soon as it hears that it is printed falls alone', async (_, end) => {
  // Must be taken before the page opens, or its process would be in the list and would be spared.
  const before = processesBelow(process.pid, 'QtWebEngineProcess').map(({ pid }) => pid);
  const dying = await open('dying', site.url('/dying'), { partition: 'persist:two' });
  // The loop lasts a minute, so the page cannot finish printing by itself before it is ended.
  await dying.run(`onbeforeprint = () => {
      document.title = 'printing';
      for (const end = Date.now() + 60_000; Date.now() < end; );
    }`);
  const file = dying.printToPdf();
  await expect.poll(() => dying.title()).toBe('printing');
  end(dying, before);
  await expect(file).rejects.toMatchObject({ code: 'failed' });
  await expect.poll(dying.isCrashed).toBe(true);
  expect(await main().page.value('1 + 1')).toBe(2);
});

test('a page that never stops changing its title holds up nobody', async () => {
  await main().page.run(`window.heard = 0;
    door.on('managed-browser:event', () => { heard += 1; })`);
  // One run sets 20,000 titles and the interval starts it again and again, yet fewer than 500
  // events may reach the workspace in about 2 seconds.
  const change = 'for (let n = 0; n < 20000; n += 1) document.title = n';
  await hostile.run(`setInterval(() => { ${change} })`);
  await new Promise(resolve => setTimeout(resolve, 2000));
  expect(await main().page.value('heard')).toBeLessThan(500);
});

test('no page opens an address that would fill the workspace', async () => {
  const wanted: number[] = [];
  hostile.on('wanted-window', ({ url }) => wanted.push(url.length));
  // One press opens one address, since a page needs a press for a new window. The short address
  // comes last, so its arrival shows that both long ones, of over a million characters, have been
  // tried and dropped.
  await hostile.run(`addresses = ['/linked#' + 'w'.repeat(1e6), 'mailto:' + 'w'.repeat(1e6), '/'];
    onkeydown = () => { if (addresses.length > 0) open(addresses.shift()); }`);
  const press = () => {
    hostile.focus();
    xdotool('key', 'a');
    return wanted;
  };
  await expect.poll(press, { interval: 500 }).toEqual([site.url('/').length]);
});

test('no press that was meant for a page answers what it asks', async () => {
  // The title says asking for as long as confirm waits, so a test can tell an open question from
  // an answered one.
  await hostile.run(`onkeydown = () => {
    onkeydown = null;
    document.title = 'asking';
    document.title = 'heard ' + confirm('May I?');
  }`);
  const press = () => {
    hostile.focus();
    // The first space makes the page ask, and the others follow 60 ms apart, when they may already
    // fall on the question.
    xdotool('key', '--delay', 60, 'space', 'space', 'space', 'space');
    return hostile.title();
  };
  await expect.poll(press, { interval: 2000 }).toBe('asking');
  // A later press, made once the question has stood for a while, does answer it.
  xdotool('key', 'space');
  await expect.poll(() => hostile.title()).toBe('heard true');
});
