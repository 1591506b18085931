/**
 * Calls of features that this edition lacks. The other editions of the program are for workspaces
 * that an organisation hosts and administers; their pages make the same calls, and get here the
 * feature's own word for "off".
 */
export const REFUSED_CHANNELS = Object.freeze({
  vendingStatus: 'gumball:status',
  vendingDispense: 'gumball:dispense',

  wordCompanionState: 'native-word-companion:get-state',
  wordCompanionOpen: 'native-word-companion:open',
  wordCompanionLayout: 'native-word-companion:set-layout',
  wordCompanionDetach: 'native-word-companion:detach',
  wordCompanionFocus: 'native-word-companion:focus-existing',

  fileCacheGet: 'file-cache:get',
  fileCachePut: 'file-cache:put',
  fileCacheDeleteByPrefix: 'file-cache:delete-by-prefix',
  fileCacheClear: 'file-cache:clear',
  fileCacheStats: 'file-cache:stats',

  canUseBiometric: 'biometric:can-use',
  authenticateBiometric: 'biometric:authenticate',

  adminQuit: 'shell:admin-quit',
  enrollPin: 'shell:enroll-pin',
  verifyPin: 'shell:verify-pin',
  hasPinEnrolled: 'shell:has-pin',
  getShellConfig: 'shell:get-config',
  clearUserArtifacts: 'shell:clear-user-artifacts',
  getDeviceOwner: 'shell:get-device-owner',
  setDeviceOwner: 'shell:set-device-owner',
  hasUnattributedUserPartitions: 'shell:has-unattributed-user-partitions',
  logoutQuit: 'shell:logout-quit',
  setShellConfig: 'shell:set-config',

  getFilterPolicy: 'site-filter:get-policy',
  isUrlAllowed: 'site-filter:is-url-allowed',
  getBlockedAttempts: 'site-filter:get-blocked-attempts',
  setFilterConfig: 'site-filter:set-config',
  applyManagedFilterPolicy: 'site-filter:apply-managed-policy',

  trafficBatchTaken: 'machine:traffic-batch-taken',
  heartbeatResponse: 'machine:heartbeat-response',

  setRecentClients: 'taskbar:set-recent-clients',
  setRecentLawsuits: 'taskbar:set-recent-lawsuits',
  setRecentFiles: 'taskbar:set-recent-files',
  setRecentItemLabels: 'taskbar:set-recent-item-labels',
  setupThumbarButtons: 'taskbar:set-buttons',

  trayPanelAction: 'tray-panel:action',
});

/** Events of such features, and of the computer's that the shell answers itself: never sent. */
export const SILENT_CHANNELS = Object.freeze({
  systemLock: 'system:lock',
  systemUnlock: 'system:unlock',
  systemSuspend: 'system:suspend',
  systemResume: 'system:resume',
  deepLinkOpenFile: 'deeplink:open-file',
  adminExitPrompt: 'os:admin-exit-prompt',
  browserOpenTab: 'browser:open-tab',
});
