import { vi } from 'vitest';

/** What the workspace's page finds around it, as far as its parts look for it when they are loaded. */
vi.stubGlobal('window', {});
vi.stubGlobal('location', { pathname: '/desktop' });
vi.stubGlobal('document', { documentElement: { lang: 'en' }, hasFocus: () => true });
