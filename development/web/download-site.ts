/*
 * Serves a page of links and answers the paths behind them with attachments, whole at once or
 * trickled out in pieces like a slow download. A path is looked up in a fixed table or matched as
 * a numbered part, and the entry found steers one sending routine. That routine announces the full
 * length first, then writes until the length is reached, the connection is gone or the planned
 * break comes.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { type Site, sendNothing, sendPage } from './site.ts';

const MEGABYTE = 1_000_000;

interface Offered {
  readonly name: string;
  readonly megabytes: number;
  /** In a second; all at once when absent. */
  readonly speed?: number;
  /** How much of it comes before the connection breaks. */
  readonly breaksAt?: number;
}

/**
 * Keys keep the leading slash of the path, so a lookup can't hit an inherited member such as
 * toString.
 */
const FILES: Readonly<Record<string, Offered>> = {
  '/small': { name: 'Opening hours.txt', megabytes: 0.002 },
  '/hebrew': { name: 'שעות פתיחה – קיץ.txt', megabytes: 0.002 },
  '/large': { name: 'Town plan.zip', megabytes: 50, speed: 1 },
  '/enormous': { name: 'Film.mp4', megabytes: 200, speed: 1 },
  '/breaking': { name: 'Photos.zip', megabytes: 5, speed: 1, breaksAt: 2 },
};

/** Files of every kind, each as an attachment. */
export const downloadSite: Site = async visit => {
  const { pathname } = visit.url;
  if (pathname === '/') return sendPage(visit, { title: 'Downloads', body: PAGE });
  const part = /^\/part-(\d+)$/.exec(pathname)?.[1];
  // The part number stays a string, so /part-0 gives a file too: "0" is truthy.
  const file = part ? { name: `Part ${part}.txt`, megabytes: 0.1 } : FILES[pathname];
  return file ? send(visit.response, file) : sendNothing(visit);
};

async function send(response: ServerResponse, { name, megabytes, speed, breaksAt }: Offered) {
  const length = megabytes * MEGABYTE;
  response.writeHead(200, {
    'content-type': 'application/octet-stream',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
    'content-length': length,
  });
  if (!speed) return response.end(Buffer.alloc(length, 'a line of text\n'));
  // A tenth of a second's worth: at speed 1 that is 100,000 bytes every 100 ms, so 50 MB take 500
  // pieces and about 50 seconds. Keep lengths a whole multiple of the piece, or the last one
  // overruns the announced length.
  const piece = Buffer.alloc((speed * MEGABYTE) / 10, 'a');
  // A cancelled download destroys the response, which ends the loop early.
  for (let sent = 0; sent < length && !response.destroyed; sent += piece.length) {
    // With breaksAt 2, twenty pieces have gone out when sent reaches 2,000,000; 3 MB are still
    // owed, so the browser sees a failure and not a short file.
    if (breaksAt && sent >= breaksAt * MEGABYTE) return response.destroy();
    response.write(piece);
    await pause(100);
  }
  return response.end();
}

const PAGE = `<h1>Toolbench</h1><ul>
<li><a href="/small">Opening hours</a>, small
<li><a href="/small" target="_blank">Opening hours</a>, in a new window
<li><a href="/hebrew">שעות פתיחה</a>, with a Hebrew name
<li><a href="/large">Town plan</a>, 50 MB in 50 seconds
<li><a href="/enormous">A film</a>, more than the workspace takes
<li><a href="/breaking">Photos</a>, 5 MB that break off after 2
</ul>
<p><button onclick="store(5)">Five at once</button>
<button onclick="setTimeout(store, 6000, 20)">Twenty, unasked, in six seconds</button></p>
<script>
  function store(many) {
    for (let part = 1; part <= many; part += 1) {
      const frame = document.createElement('iframe');
      frame.hidden = true;
      frame.src = '/part-' + part;
      document.body.append(frame);
    }
  }
</script>`;
