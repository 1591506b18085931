/** Where this computer keeps a person's application data, asked anew and never configured. */
export interface ComputerPlaces {
  readonly platform: NodeJS.Platform;
  readonly appData: string;
  readonly home: string;
  readonly localAppData?: string | undefined;
}

/** Looks each folder up on its first read, since a platform may refuse one that nobody needs. */
export function lazyComputerPlaces(input: {
  readonly platform: NodeJS.Platform;
  readonly getPath: (name: 'appData' | 'home') => string;
  readonly localAppData?: string | undefined;
}): ComputerPlaces {
  const { platform, getPath, localAppData } = input;
  const known = new Map<string, string>();
  const look = (name: 'appData' | 'home') => {
    const path = known.get(name) ?? getPath(name);
    known.set(name, path);
    return path;
  };
  return Object.freeze({
    platform,
    get appData() {
      return look('appData');
    },
    get home() {
      return look('home');
    },
    localAppData,
  });
}
