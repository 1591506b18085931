import { installPackages, run } from './prepare.mjs';

installPackages();
run('npm', 'run', '--silent', 'check');
run('npx', 'vitest', 'run', ...process.argv.slice(2));
