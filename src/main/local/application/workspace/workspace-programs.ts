/*
 * Builds the supervisor for the workspace's child processes and carries its reports into the
 * application state. A factory goes to the restartable wrapper, so whatever depends on a single
 * start is made inside that factory, while the locale and certificate are read once beforehand.
 * Reports come back through one callback, which logs phase changes, updates the start step and
 * then replaces the supervisor entry in the store.
 */
import { safely } from '../../../../shared/guarded.ts';
import type { LocalFront } from '../../front/local-front.ts';
import type { Part } from '../../parts/part.ts';
import {
  localChildDefinitions,
  localPageServerDefinition,
  type WorkspaceLocale,
} from '../../programs/child-definitions.ts';
import type { ProcessLauncher } from '../../programs/process-launcher.ts';
import {
  type RestartableProcesses,
  restartableWorkspaceProcesses,
} from '../../programs/supervisor/restartable-processes.ts';
import type { SupervisorState } from '../../programs/supervisor/supervisor-state.ts';
import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { StateStore } from '../state-store.ts';
import { scrubbedByParts } from './running-parts.ts';

interface WorkspaceProgramsPorts {
  readonly vault: InstallationVault;
  readonly requestSecret: Uint8Array;
  readonly front: LocalFront;
  readonly launcher: ProcessLauncher;
  readonly parts: readonly Part[];
}

/** The engine, the backend and the page server, with all that they are given. */
export function workspacePrograms(
  core: ApplicationCore,
  ports: WorkspaceProgramsPorts,
): RestartableProcesses {
  const { options, factories, clock } = core;
  const { vault, requestSecret, front, launcher, parts } = ports;
  const { pem: certificatePem, privateKeyPem } = vault.certificate;
  // Read once here, so a language chosen later does not reach supervisors that this same object
  // creates afterwards.
  const locale = workspaceLocale(core);
  return restartableWorkspaceProcesses({
    createSupervisor() {
      // A backup or "Try again" that the stop overtakes must not start the programs once more.
      core.goOn();
      return factories.createSupervisor({
        children: childrenOf(core, vault, locale),
        launcher,
        // Stopping the programs leaves the front listening: it closes only when the run ends.
        front: {
          setUpstream: front.setUpstream,
          // Called without arguments: the certificate, its key and the request secret come from
          // this closure.
          open: () => front.open({ certificatePem, privateKeyPem, requestSecret }),
        },
        hasSingleInstanceLock: options.hasSingleInstanceLock,
        knownSecrets: () => [vault.installationKey, requestSecret],
        onState: state => supervisorReported(core, state),
        // Scrubbing runs inside the guard together with the output callback, so when scrubbing
        // throws, the line is dropped instead of being passed on unscrubbed.
        onOutputLine: (child, line) =>
          safely(() => options.processOutput(child, scrubbedByParts(parts, line)), undefined),
        clock,
      });
    },
  });
}

/**
 * The installation key and locale go to the local children but not to the page server, which gets
 * its paths, environment and platform.
 */
function childrenOf(core: ApplicationCore, vault: InstallationVault, locale: WorkspaceLocale) {
  const { options, folders } = core;
  const { layout } = options.config;
  const { parentEnvironment, platform } = options;
  return [
    ...localChildDefinitions({
      installationKey: vault.installationKey,
      paths: {
        engineEntry: layout.engineEntry,
        backendEntry: layout.backendEntry,
        engineRoot: folders.engineRoot,
        templateDir: layout.templateDir,
        fileStorageRoot: folders.fileStorageRoot,
        backendWorkingDirectory: folders.backendWorkingDirectory,
        workingCopyRoot: folders.workingCopyRoot,
      },
      locale,
      parentEnvironment,
      platform,
    }),
    localPageServerDefinition({
      paths: {
        pageServerEntry: layout.pageServerEntry,
        pagesAppDirectory: layout.pagesAppDirectory,
      },
      parentEnvironment,
      platform,
    }),
  ];
}

/** With what a new workspace begins; the person changes it there. */
function workspaceLocale({ store, options }: ApplicationCore): WorkspaceLocale {
  // An empty time zone, from a failure or from the platform itself, becomes UTC below. The country
  // must be two capitals: "DE" stays, "de" turns into "US".
  const timezone = safely(() => Intl.DateTimeFormat().resolvedOptions().timeZone, '');
  return Object.freeze({
    language: store.current().language,
    timezone: timezone || 'UTC',
    currency: 'USD',
    country: /^[A-Z]{2}$/.test(options.countryCode) ? options.countryCode : 'US',
    displayName: 'Kelvora',
  });
}

/** Takes what the supervisor reports into the state and, where something changed, into the log. */
function supervisorReported({ store, log }: ApplicationCore, report: SupervisorState) {
  const { phase, children, failure } = report;
  // Other phases are stored but not logged. Going from running through starting back to running
  // therefore logs "running" twice.
  const told = phase === 'running' || phase === 'recovering' || phase === 'failed';
  // Compares with the phase of the previous report, so it must come before the store is set below;
  // afterwards both would be equal and nothing would be logged.
  if (told && store.current().supervisor?.phase !== phase) {
    const why = failure ? ` (${failure.child}: ${failure.reason})` : '';
    const pids = children.map(({ name, pid }) => `${name} ${pid ?? '-'}`).join(', ');
    log(`processes ${phase}${why}: ${pids}`);
  }
  // Runs on every report, since children become ready one by one while the phase stays "starting".
  sayStep(store, report);
  store.set({
    supervisor: Object.freeze({
      phase,
      failure: failure ? Object.freeze({ child: failure.child, reason: failure.reason }) : null,
    }),
  });
}

/** What the starting card says while a program is not ready yet. */
const PROCESS_START_STEPS: Readonly<Record<string, string>> = Object.freeze({
  engine: 'database',
  backend: 'backend',
  pages: 'pages',
});

function sayStep(store: StateStore, { phase, children }: SupervisorState) {
  if (phase === 'running') store.startStepIs('finishing');
  if (phase !== 'starting') return;
  // The first child in list order that is not ready names the step, while the count takes ready
  // ones from anywhere. With engine ready out of three, it says "backend" with 1 of 3. An unknown
  // name, or all being ready, gives a null step.
  const next = children.find(({ state }) => state !== 'ready');
  const done = children.filter(({ state }) => state === 'ready').length;
  store.startStepIs(
    next ? (PROCESS_START_STEPS[next.name] ?? null) : null,
    children.length > 0 ? { done, total: children.length } : null,
  );
}
