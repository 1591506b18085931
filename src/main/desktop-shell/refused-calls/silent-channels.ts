/*
 * Lists, as plain frozen data, the channels that get a shared handler's answer and the events that
 * are not sent, each with its bridge members and a reason in words. Entries of the second list go
 * through silent, which gives them one shape. A member name alone does not identify an entry
 * across these lists and the refusals: onTrafficSyncBatch listens on 'machine:traffic-batch' here,
 * while the refusals hold its reply on 'machine:traffic-batch-taken'.
 */
import { identity, system } from '../../../shared/contracts/page-bridge/service-families.ts';
import { navigation, shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';

/**
 * With the refusals, all that the pages' bridge knows and this edition does not do in full. Nothing
 * reads these lists while the program runs: they are for whoever compares the editions.
 */
export const ANSWERED_BY_SHARED_HANDLERS = deepFreeze([
  {
    channel: identity.deepLinkScheme.channel,
    members: ['deepLinkScheme'],
    hostedRegistration: 'ipc/registerAppIdentityIpc',
    answer: 'Null, since this edition registers no link scheme (X-10).',
  },
]);

/**
 * Has no full stop, because each use completes it, either with an exception number or with a colon
 * and a further reason. It must stand above the list, which reads it while the module loads.
 */
const LEFT_OUT = 'The sender is not part of this edition';
/**
 * A whole sentence, used unchanged by the five machine-heartbeat entries.
 */
const ENROLS_NOTHING = "This edition's heartbeat enrols nothing and has no administrator (X-06).";

/** Events that pages may listen for and never hear. */
export const NEVER_SENT_ON_LOCAL = deepFreeze([
  silent(
    'gumball-bridge',
    'gumball:status-changed',
    'gumball.onStatusChange',
    `${LEFT_OUT} (X-07).`,
  ),
  silent('gumball-bridge', 'gumball:connected', 'gumball.onConnected', `${LEFT_OUT} (X-07).`),
  silent('gumball-bridge', 'gumball:disconnected', 'gumball.onDisconnected', `${LEFT_OUT} (X-07).`),
  silent(
    'native-word-companion',
    'native-word-companion:state',
    'nativeWordCompanion.onState',
    `${LEFT_OUT} (X-08).`,
  ),
  ...(['onSystemLock', 'onSystemUnlock', 'onSystemSuspend', 'onSystemResume'] as const).map(name =>
    silent(
      'power',
      system[name].channel,
      name,
      `${LEFT_OUT}: the shell's own lock answers the computer (X-03).`,
    ),
  ),
  silent(
    'deeplinks',
    navigation.onDeepLinkOpenFile.channel,
    'onDeepLinkOpenFile',
    'This edition routes no link (X-10).',
  ),
  silent(
    'shell',
    shell.onAdminExitPrompt.channel,
    'onAdminExitPrompt',
    'No shortcut of this edition leads to an administrator (X-04, X-15).',
  ),
  silent(
    'traffic-logger',
    'machine:traffic-batch',
    'onTrafficSyncBatch',
    "This edition's traffic logger records nothing (X-06).",
  ),
  silent('machine-heartbeat', 'machine:register', 'onMachineRegister', ENROLS_NOTHING),
  silent('machine-heartbeat', 'machine:heartbeat', 'onMachineHeartbeat', ENROLS_NOTHING),
  silent('machine-heartbeat', 'machine:remote-lock', 'onRemoteLock', ENROLS_NOTHING),
  silent('machine-heartbeat', 'machine:remote-unlock', 'onRemoteUnlock', ENROLS_NOTHING),
  silent('machine-heartbeat', 'machine:config-pull', 'onConfigPull', ENROLS_NOTHING),
  silent('tray-panel', 'tray-panel:state', 'trayPanel.onState', 'This tray has no panel (X-13).'),
]);

/**
 * Takes one member and one emitter but stores both as lists, so members has the same form here as
 * in the refusals and can be compared directly. The tray entry, for example, gets members
 * ['trayPanel.onState'] and emitters ['tray-panel'].
 */
function silent(emitter: string, channel: string, member: string, why: string) {
  return { channel, members: [member], emitters: [emitter], why };
}
