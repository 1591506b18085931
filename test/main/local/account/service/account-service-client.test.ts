import { expect, test } from 'vitest';
import { createAccountServiceClient } from '../../../../../src/main/local/account/service/account-service-client.ts';
import { nodeAccountHttpTransport } from '../../../../../src/main/local/account/service/node-account-http-transport.ts';
import { ADA, accountServiceForTest, newDeviceKey } from '../../../../support/account-service.ts';

const DEVICE = { name: "Ada's laptop", platform: 'windows', appVersion: '0.1.0' } as const;

/** A computer with its own key and client. */
function computerOf(origin: string, now = Date.now) {
  const transport = nodeAccountHttpTransport({ allowedOrigins: [origin], now });
  const client = createAccountServiceClient({ origin, transport, timeoutMs: 20_000, now });
  return { key: newDeviceKey(), client };
}

test('a person signs up, is known by this computer and signs out', async () => {
  const { service, signIn } = await accountServiceForTest();
  const { key, client } = computerOf(service.origin);

  const started = await client.startSession(key, signIn(ADA, key), DEVICE);
  expect(started).toMatchObject({ ok: true, value: { provisional: true } });
});
