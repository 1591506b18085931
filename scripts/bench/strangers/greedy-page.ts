/** What a page can make long, many or slow; `often` does it again and again for a few seconds. */
const ACTS = {
  tip: `document.body.title = text(4e6);`,
  title: `often(() => { document.title = 'title ' + Math.random() + text(1e5); });`,
  alert: `alert(text(1e6));`,
  questions: `often(() => {
    const asked = new XMLHttpRequest();
    asked.open('GET', 'question:any/one/' + text(1e5));
    asked.send();
  });`,
  requests: `for (let n = 0; n < 10_000; n += 1) fetch('/any?' + n).catch(() => {});`,
  longRequests: `for (let n = 0; n < 100; n += 1) fetch('/any?' + n + text(1e6)).catch(() => {});`,
  heldConnections: `for (let n = 0; n < 360; n += 1) {
    fetch(location.origin.replace('outside', 'held' + n % 60) + '/silent?' + n, { mode: 'no-cors' }).catch(() => {});
  }`,
  pictures: `for (let n = 0; n < 5000; n += 1) new Image().src = '/any?' + n;`,
  beacons: `often(() => navigator.sendBeacon('/any', text(1e4)));`,
  sockets: `often(() => new WebSocket(location.origin.replace('http', 'ws') + '/any'));`,
  calls: `often(async () => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1' }] });
    call.createDataChannel('any');
    await call.setLocalDescription();
    setTimeout(() => call.close(), 1000);
  });`,
  frames: `often(() => frame().src = '/any?' + Math.random());`,
  restlessFrames: `const all = Array.from({ length: 50 }, frame);
    often(() => all.forEach(one => { one.src = 'about:blank?' + Math.random(); }));`,
  otherPrograms: `often(() => { frame().src = 'mailto:' + text(1000); });`,
  frameQuestions: `frame().srcdoc =
    '<script>for (let n = 0; n < 1000; n += 1) confirm("any".repeat(1e5))</' + 'script>';`,
  history: `often(() => history.pushState(text(1e5), '', '?' + Math.random() + text(1e5)));`,
  longHistory: `for (let n = 0; n < 50; n += 1) history.pushState(text(1e6) + n, '');`,
  places: `often(() => { location.hash = Math.random(); });`,
  reloads: `setTimeout(() => location.reload(), 500);`,
  console: `often(() => { for (let n = 0; n < 500; n += 1) console.log(n + text(1000)); });`,
  // Not too long in all, or the site itself would refuse the next page.
  cookies: `often(() => {
    for (let n = 0; n < 50; n += 1) document.cookie = n + '=' + Math.random();
  });`,
  stored: `often(() => { try { localStorage.any = Math.random() + text(1e6); } catch {} });`,
  channels: `const [from, to] = [new BroadcastChannel('any'), new BroadcastChannel('any')];
    to.onmessage = () => {};
    often(() => { for (let n = 0; n < 500; n += 1) from.postMessage(n); });
    setTimeout(() => { from.close(); to.close(); }, 5000);`,
  blobs: `often(() => new Blob([new Uint8Array(1e7)]));`,
  memory: `const held = []; often(() => held.push(new Uint8Array(5e7).fill(1)));`,
  workers: `const work = URL.createObjectURL(new Blob(['for (;;);']));
    const all = Array.from({ length: 8 }, () => new Worker(work));
    setTimeout(() => all.forEach(one => one.terminate()), 3000);`,
  serviceWorker: `navigator.serviceWorker.register('/worker.js').catch(() => {});`,
  downloads: `often(() => link(URL.createObjectURL(new Blob(['any'])), { download: text(1e5) }).click());`,
  windows: `often(() => open('/any'));`,
  windowsByLinks: `often(() => link('/any', { target: '_blank' }).click());`,
  permissions: `often(() => {
    Notification.requestPermission();
    navigator.geolocation.getCurrentPosition(() => {}, () => {});
    navigator.mediaDevices.getUserMedia({ audio: true, video: true }).catch(() => {});
    navigator.mediaDevices.getDisplayMedia().catch(() => {});
  });`,
  layers: `document.body.insertAdjacentHTML('beforeend',
    '<style>@keyframes turn { to { transform: rotate(1turn) } }</style>' +
    ('<div style="position: fixed; inset: 10%; background: #f002; backdrop-filter: blur(20px); ' +
      'animation: turn 1s linear infinite"></div>').repeat(200));`,
  list: `const list = made('select', { innerHTML: '<option>' + text(1e5) });
    list.style = 'font-size: 300px; position: fixed; inset: 0';
    document.body.append(list);
    setTimeout(() => list.remove(), 5000);`,
  notices: `often(() => new Notification(text(1e5)));`,
  icons: `often(() => {
    document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: '/any?' + Math.random() }));
  });`,
  pointer: `often(() => {
    document.body.requestPointerLock();
    document.body.requestFullscreen().catch(() => {});
  });`,
  cursors: `const canvas = Object.assign(document.createElement('canvas'), { width: 128, height: 128 });
    often(() => {
      canvas.getContext('2d').fillRect(0, 0, Math.random() * 128, 128);
      document.body.style.cursor = 'url(' + canvas.toDataURL() + '), auto';
    });`,
  clipboard: `often(() => {
    document.execCommand('copy');
    navigator.clipboard.writeText(text(1e6)).catch(() => {});
  });`,
  printing: `often(() => print());`,
  files: `field({ type: 'file', accept: Array.from({ length: 4e5 }, (_, n) => '.k' + n).join() }).click();`,
  colours: `often(() => field({ type: 'color' }).click());`,
  writing: `const area = document.body.appendChild(document.createElement('textarea'));
    area.value = text(1e6);
    area.focus();
    often(() => area.setSelectionRange(Math.random() * 1e6, 1e6));`,
  closing: `often(() => close());`,
};

/** Does one of them after the other at random, or of those named, and by its title says which. */
export const greedyPage = (names = Object.keys(ACTS)) => `<!doctype html><title>greedy</title>
  <body style="margin: 0; height: 100vh; overflow: hidden"><script>
  const text = length => 'word '.repeat(length / 5);
  const often = run => {
    const again = setInterval(run, 5);
    setTimeout(() => clearInterval(again), 3000);
  };
  const made = (name, members) => Object.assign(document.createElement(name), members);
  const frame = () => {
    const one = document.body.appendChild(made('iframe'));
    setTimeout(() => one.remove(), 5000);
    return one;
  };
  const link = (href, members) => made('a', { href, ...members });
  const field = members => made('input', members);
  const acts = Object.entries({${Object.entries(ACTS)
    .filter(([name]) => names.includes(name))
    .map(([name, act]) => `${name}() { ${act} }`)}});
  const go = () => {
    const [name, act] = acts[Math.floor(Math.random() * acts.length)];
    document.title = name;
    try { act(); } catch {}
    setTimeout(go, 1000 + Math.random() * 3000);
  };
  go();
  </script>`;
