import './start-up/early-window-host.ts';

await import('./local-main.ts');
