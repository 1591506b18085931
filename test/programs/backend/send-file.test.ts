/*
 * Checks that `sendFile` rejects when its receiver leaves halfway, instead of waiting for ever to
 * send the rest.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../../development/http.ts';
import { sendFile } from '../../../programs/backend/web/send-file.ts';

const MEGABYTE = 1024 * 1024;

test('a receiver that goes while the file is read is not waited for', async () => {
  let broken = Promise.resolve();
  const { origin, close } = await serve((request, response) => {
    async function* read() {
      yield Buffer.alloc(2 * MEGABYTE);
      // Closes the connection between the two parts of the file. Waiting for 'end' makes sure that
      // the server has noticed before the other 4 of the 6 megabytes come.
      receiver.end();
      await once(request.socket, 'end');
      yield Buffer.alloc(4 * MEGABYTE);
    }
    const file = { length: 6 * MEGABYTE, read, close: async () => {} };
    broken = expect(sendFile(response, file)).rejects.toThrow('Premature close');
  });
  onTestFinished(close);
  const receiver = connect(Number(new URL(origin).port), '127.0.0.1');
  receiver.resume().write('GET / HTTP/1.1\r\nhost: here\r\n\r\n');
  await once(receiver, 'close');
  await broken;
});
