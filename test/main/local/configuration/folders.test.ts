/*
 * Checks where the profile, the logs and the data folders lie on Windows, macOS and Linux. The
 * system is an argument, so each set of rules can be tested on any machine.
 */
import { describe, expect, it } from 'vitest';
import {
  localApplicationProfile,
  localDataFolders,
} from '../../../../src/main/local/configuration/folders.ts';

describe('the profile', () => {
  const windows = { platform: 'win32', appData: 'C:\\Roaming', home: 'C:\\Users\\x' } as const;
  const atHome = 'C:\\Users\\x\\AppData\\Local\\Kelvora\\vimra-local';
  // A relative localAppData is treated like a missing one: both fall back to AppData\Local under
  // the home folder. On macOS the logs lie outside the profile.
  it.each([
    [
      { ...windows, localAppData: 'D:\\Local' },
      'D:\\Local\\Kelvora\\vimra-local',
      'D:\\Local\\Kelvora\\vimra-local\\logs',
    ],
    [{ ...windows, localAppData: 'Local' }, atHome, `${atHome}\\logs`],
    [windows, atHome, `${atHome}\\logs`],
    [
      { platform: 'darwin', appData: '/Users/x/Support', home: '/Users/x' } as const,
      '/Users/x/Support/Kelvora/vimra-local',
      '/Users/x/Library/Logs/Kelvora/vimra-local',
    ],
    [
      { platform: 'linux', appData: '/home/x/.config', home: '/home/x', folder: 'a' } as const,
      '/home/x/.config/Kelvora/a',
      '/home/x/.config/Kelvora/a/logs',
    ],
  ])('of %j', (input, userData, logs) => {
    expect(localApplicationProfile(input)).toEqual({ userData, logs });
  });

  // Upper case, a hyphen at either end, separators, dots and 65 characters are all refused, so a
  // folder name cannot lead out of its parent.
  it.each(['Vimra-Local', '-vimra', 'vimra-', '', '..', 'a/b', 'a'.repeat(65)])(
    'never lies in a folder named "%s"',
    folder => expect(() => localApplicationProfile({ ...windows, folder })).toThrow('plain folder'),
  );

  it('holds its data folders by the rules of the given system', () => {
    expect(localDataFolders('C:\\p', 'win32').unlock).toBe('C:\\p\\local\\vault\\unlock');
    expect(localDataFolders('/p', 'linux').shellPreferences).toBe('/p/local-shell.json');
  });
});
