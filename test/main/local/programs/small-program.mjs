// A local program in small; its arguments say how it behaves.
const behaves = new Set(process.argv.slice(2));
const answer = message => process.send(message);

process.on('disconnect', () => process.exit(0));
if (behaves.has('crash-at-once')) process.exit(3);

process.on('message', message => {
  switch (message.type) {
    case 'kelvora-local/start': {
      if (behaves.has('silent')) return;
      // What no program may do, so that the tests see it being scrubbed.
      if (behaves.has('tell-secrets')) {
        const { $bytes } = message.secrets.hop;
        console.log(`hop ${$bytes}`);
        console.log(Buffer.from($bytes, 'base64'), new Uint8Array(Buffer.from($bytes, 'base64')));
      }
      answer({ type: 'kelvora-local/ready', port: 4000 + (process.pid % 1000) });
      return;
    }
    case 'kelvora-local/health':
      answer({ type: 'kelvora-local/health', id: message.id, ok: true });
      return;
    case 'kelvora-local/stop':
      if (!behaves.has('deaf')) process.exit(0);
      return;
    case 'echo':
      answer({ message, argv: process.argv.slice(2), env: process.env, title: process.title });
  }
});
if (behaves.has('deaf')) process.on('SIGTERM', () => {});
