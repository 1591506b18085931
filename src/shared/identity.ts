/** By what names this edition is known to the system and to the person. */
export const LOCAL_APPLICATION_IDENTITY = Object.freeze({
  /** The workspace's pages carry the same mark. */
  slug: 'vimra-local',
  appId: 'com.kelvora.vimra-local',
  /** The key store may name its item after this: it differs from every other build's name. */
  internalName: 'Kelvora Local',
  productName: 'Kelvora',
  editionName: 'Vimra Local',
  /** Every build of the product family keeps its profile in a folder of its own in here. */
  profileRoot: 'Kelvora',
  profileFolder: 'vimra-local',
  /** What the main window loads after an unlock. */
  homePath: '/desktop',
});

/** A run from the sources must not share its windows' place with the installed application. */
export function localAppUserModelId(packaged: boolean): string {
  const { appId } = LOCAL_APPLICATION_IDENTITY;
  return packaged ? appId : `${appId}.dev`;
}
