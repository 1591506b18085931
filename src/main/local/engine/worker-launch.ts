import { pathRules } from '../../utils/path-rules.ts';
import { type ExitRecord, type LaunchRecord, SPAWN_FAILED } from '../programs/process-launcher.ts';

const ENGINE_WORKER_FILE = 'engine-worker-main.js';

/** The worker's program lies beside the engine module, so that both find the same packages. */
export function engineWorkerEntry(engineModule: string, platform: NodeJS.Platform): string {
  const { dirname, join } = pathRules(platform);
  return join(dirname(engineModule), 'src', 'local', 'engine', ENGINE_WORKER_FILE);
}

/** Whether anybody who lists the running processes could read one of the keys. */
export function launchHoldsASecret(
  { entry, args, env, cwd = '' }: LaunchRecord,
  secrets: readonly Uint8Array[],
): boolean {
  const texts = [entry, ...args, ...Object.entries(env).flat(), cwd];
  return secrets.flatMap(writtenForms).some(form => texts.some(text => text.includes(form)));
}

export function exitText({ code, signal }: ExitRecord): string {
  if (signal === SPAWN_FAILED) return 'it could not be started';
  return code === null ? 'no exit code' : `exit ${code}`;
}

function writtenForms(secret: Uint8Array): readonly string[] {
  const bytes = Buffer.from(secret.buffer, secret.byteOffset, secret.byteLength);
  const forms = (['hex', 'base64', 'base64url'] as const).map(form => bytes.toString(form));
  // A short text would be found by chance.
  return forms.filter(form => form.length >= 16);
}
