const GIVEN = Symbol('given');

/**
 * Whoever takes the workspace's pages away, or loads one anew, shows this: the work guard has asked
 * them first. Nobody else can make one, so that no way out can forget it.
 */
export interface Leave {
  readonly [GIVEN]: true;
}

/** For the work guard alone. */
export const LEAVE: Leave = Object.freeze<Leave>({ [GIVEN]: true });
